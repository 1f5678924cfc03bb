/*
 * Weighs lists of pictures on a worker thread, answering in their order.
 */
import { parentPort } from 'node:worker_threads';
import { pictureWeight } from './pictureWeight';

parentPort!.on('message', (pictures: string[]) => {
  parentPort!.postMessage(pictures.map(pictureWeight));
});
