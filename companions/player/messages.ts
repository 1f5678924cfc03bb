export type Quality = 'original' | 'high';

/** What the player's page is told of the video that it shows. */
export interface Video {
  /** Grows with every video, so that a page never mixes two up. */
  number: number;
  fileid: string;
  title: string;
  /** Written all over the picture. */
  watermark?: string;
  /** At least one. The file as it is stored comes first, if it is there. */
  streams: { quality: Quality; address: string }[];
}

/** "download": the user wants the film itself. */
export type PlayerEvent = 'play' | 'end' | 'error' | 'download';

/** What the player's page can ask for. */
export interface PlayerDesk {
  readVideo(): Video | undefined;
  /** Opens the help pages in the user's browser. */
  openHelp(): void;
  report(type: PlayerEvent): void;
}

/** Channel on which the page gets each new `Video`. */
export const VIDEO_CHANNEL = 'video';
