import { join } from 'node:path';

export const APP_NAME = 'ZyvoApp';

/** Where the client keeps its things. */
export function localFolder(applicationData: string, platform = process.platform): string {
  return platform === 'darwin'
    ? join(applicationData, APP_NAME)
    : join(applicationData, 'Morvane', APP_NAME);
}
