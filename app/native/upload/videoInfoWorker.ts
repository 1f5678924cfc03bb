/*
 * Probes videos side by side and answers by id, in whatever order they finish; a failed probe
 * answers with an empty info.
 */
import { parentPort } from 'node:worker_threads';
import type { VideoAnswer, VideoQuestion } from './messages';
import { probeVideo } from './probeVideo';

const port = parentPort!;

port.on('message', (questions: VideoQuestion[]) => {
  for (const { id, path } of questions) {
    void probeVideo(path)
      .catch(() => ({}))
      .then((info) => port.postMessage([{ id, info }] satisfies VideoAnswer[]));
  }
});
