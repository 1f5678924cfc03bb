import { WorkerLink } from '@base/worker';
import type { VideoInfo } from '../api/upload';
import type { VideoAnswer, VideoQuestion } from './messages';

/** What local videos tell about themselves. A worker asks: starting a program holds up its thread. */
export class VideoInfos {
  private lastId = 0;
  private readonly waiting = new Map<number, (info: VideoInfo) => void>();
  private readonly link = new WorkerLink<VideoQuestion, VideoAnswer>(
    'videoInfo',
    (answers) => answers.forEach(({ id, info }) => this.answer(id, info)),
    () => this.giveUp(),
  );

  /** Empty for what is no video, or can't be read. */
  get(path: string): Promise<VideoInfo> {
    return new Promise((resolve) => {
      const id = ++this.lastId;
      this.waiting.set(id, resolve);
      this.link.setBusy(true);
      this.link.send({ id, path });
    });
  }

  close(): Promise<void> {
    this.giveUp();
    return this.link.close();
  }

  private answer(id: number, info: VideoInfo): void {
    this.waiting.get(id)?.(info);
    this.waiting.delete(id);
    this.link.setBusy(this.waiting.size > 0);
  }

  private giveUp(): void {
    for (const id of this.waiting.keys()) this.answer(id, {});
  }
}
