/*
 * Keeps one watch on the edit folder and passes each event on by file name to the callback of that
 * file. The first file added opens the watch, and removing the last one closes it. Paths that
 * don't lie directly in the folder are ignored.
 */
import { watch, type FSWatcher } from 'node:fs';
import { basename, dirname } from 'node:path';
import { path2norm } from '../common';

/** Tells about changes of single files in the edit folder, with one watch for all of them. */
export class EditWatch {
  private watcher_?: FSWatcher;
  private readonly callbacks_ = new Map<string, () => void>();

  constructor(private readonly editFolder_: () => string) {}

  add(path: string, changed: () => void): void {
    if (!this.isInEditFolder_(path)) return;
    // Adding the same name again replaces its callback.
    this.callbacks_.set(basename(path), changed);
    this.watcher_ ??= this.open_();
  }

  remove(path: string): void {
    if (!this.isInEditFolder_(path)) return;
    this.callbacks_.delete(basename(path));
    if (this.callbacks_.size === 0) this.close();
  }

  close(): void {
    this.watcher_?.close();
    this.watcher_ = undefined;
    this.callbacks_.clear();
  }

  private open_(): FSWatcher {
    const watcher = watch(this.editFolder_(), (_event, name) => {
      if (name) this.callbacks_.get(name)?.();
    });
    // An error also drops the callbacks; the next `add` opens a new watch.
    watcher.on('error', () => this.close());
    return watcher;
  }

  private isInEditFolder_(path: string): boolean {
    return path2norm(dirname(path)) === path2norm(this.editFolder_());
  }
}
