/*
 * Starts every order of a message at once and reports each under its id as it ends, so answers may
 * change their order.
 */
import { openPort } from '@base/worker/port';
import { carryOut } from './contentFiles';
import type { ContentReport, ContentRequest } from './contentThread';

const port = openPort<ContentRequest, ContentReport>();

port.on('message', (requests) => {
  for (const { id, order } of requests) {
    carryOut(order).then(
      (contents) => port.postMessage([{ id, contents }]),
      (error: unknown) => port.postMessage([{ id, failure: String(error) }]),
    );
  }
});
