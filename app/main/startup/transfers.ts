/*
 * The methods here accept their calls and do nothing; `getFolderSpace` resolves to 0, and both
 * `create` functions give a new object per call.
 */
import type { HttpProxy } from '../../bridge';

class Transfers {
  setContext(_context: unknown): void {}
  setProxy(_proxy: HttpProxy): void {}
  forceQuit(): void {}
  destroy(): void {}
}
export const createUpload = () => new Transfers();
export const createDownload = () => new Transfers();
export const fsService = {
  getFolderSpace: () => Promise.resolve(0),
  clearFolderSpace: () => Promise.resolve(),
  destroy(): void {},
};
