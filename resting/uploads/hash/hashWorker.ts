/*
 * Starts the scan that hashes a file, in a worker built from the text of this program's own
 * functions or, where that isn't possible, in the page itself. Both ways give the same small
 * interface, so callers needn't know which they got.
 */
import { support } from '../support';
import { start, type ScanMessage, type ScanOrder } from './scan';
import { compiledCompressor, scriptCompressor, sha1Core } from './sha1Core';
import { sha1Module } from './sha1Module';

export interface HashWorker {
  postMessage(order: ScanOrder): void;
  terminate(): void;
}

/**
 * Built at the first call and shared; each worker gets an address of its own, which `terminate`
 * gives back.
 */
let source: Blob | undefined;

/** Scans in the background where the page may start a worker from memory, and else in the page. */
export function openHashWorker(
  receive: (message: ScanMessage) => void,
  onDeath: (reason: string) => void,
): HashWorker {
  if (!support.blobWorker()) {
    const postMessage = start(sha1Core(scriptCompressor()), receive);
    // There is no thread to end here, so the scan is told to pause.
    return { postMessage, terminate: () => postMessage({ cmd: 'pause' }) };
  }
  source ??= new Blob([workerSource(support.webassembly())], { type: 'text/javascript' });
  const address = URL.createObjectURL(source);
  const worker = new Worker(address);
  worker.onmessage = ({ data }: MessageEvent<ScanMessage>) => receive(data);
  worker.onerror = ({ message }) => onDeath(message || 'The hash worker has died');
  return {
    postMessage: (order) => worker.postMessage(order),
    terminate() {
      worker.terminate();
      URL.revokeObjectURL(address);
    },
  };
}

export function workerSource(isCompiled: boolean): string {
  // The functions travel as text and lose their module, so they may use only their parameters and
  // globals. The module's text stands between single quotes and must contain none.
  const compressor = isCompiled
    ? `(${compiledCompressor.toString()})('${sha1Module()}')`
    : `(${scriptCompressor.toString()})()`;
  return `const core = (${sha1Core.toString()})(${compressor});
    const take = (${start.toString()})(core, (message) => self.postMessage(message));
    self.onmessage = (event) => take(event.data);`;
}
