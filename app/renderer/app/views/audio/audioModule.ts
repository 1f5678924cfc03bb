import { Library } from '@base/fileKinds';
import { libraryView } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    audio: typeof audioModule;
  }
}

/** The music of all folders. */
export const audioModule = libraryView('audio', Library.music);
