/** The conversation with the page that keeps the preferences. */
export const WORKER_CHANNEL = 'worker-channel';

export interface WorkerRequest {
  id: number;
  category: 'preference';
  cmd: 'get' | 'set' | 'del';
  key: string;
  value?: unknown;
}

export interface WorkerReply {
  id: number;
  value?: unknown;
  error?: string;
}
