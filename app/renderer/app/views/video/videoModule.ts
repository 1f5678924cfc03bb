/*
 * Makes the store module for the videos library and adds it to the store's types.
 */
import { Library } from '@base/fileKinds';
import { libraryView } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    video: typeof videoModule;
  }
}

/** The videos of all folders. */
export const videoModule = libraryView('video', Library.videos);
