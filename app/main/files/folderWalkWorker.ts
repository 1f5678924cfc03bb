import { parentPort, workerData } from 'node:worker_threads';
import { walkFolder } from './folderWalk';

/** Hands the folder's parts over as texts, which spares the main process the writing. */
for (const part of walkFolder(workerData as string)) parentPort!.postMessage(JSON.stringify(part));
