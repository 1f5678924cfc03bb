import { answerJson, readBody } from '../http/bodies';
import { runService } from '../program';
import { Faults, type Fault, type FaultTarget } from './index';

/**
 * The service for a client that is tried by hand: `tsx service/faults/program.ts`. `POST /faults` with a
 * JSON list of `{ target, fault, times }` takes the place of the faults planned before.
 */
const faults = new Faults();

await runService({
  async intercept(request, response) {
    if (request.url !== '/faults') return faults.intercept(request, response);
    const planned = JSON.parse((await readBody(request, 1 << 16)).toString()) as {
      target: FaultTarget;
      fault: Fault;
      times?: number;
    }[];
    faults.clear();
    for (const { target, fault, times } of planned) faults.plan(target, fault, times);
    answerJson(response, 200, {});
    return true;
  },
});
