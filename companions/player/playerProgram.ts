/*
 * Receives the client's requests to play a video and keeps the addresses and cookies behind it,
 * while the page gets only addresses of the relay. A play request becomes sources by quality and a
 * numbered video, which goes to the screen; the relay later calls find with "number/quality" to
 * get the source back. When a source has expired, the relay calls renew, which asks the client and
 * waits until another play request for the same file brings new addresses.
 */
import type { VideoPlayRequest } from '@protocol/frames/playerRecords';
import type { CompanionConnection, CompanionRequest } from '@protocol/frames/companionConnection';
import { IPCMessageCommand, IPCMessageType } from '@protocol/frames/ipcMessage';
import { isWebAddress } from '@base/webAddresses';
import type { PlayerDesk, PlayerEvent, Quality, Video } from './messages';
import type { Source, StreamFinder } from './streamRelay';

export interface PlayerScreen {
  /** Settles once the window is there. */
  readonly opened: Promise<void>;
  /** Shows the video from its beginning. */
  show(video: Video): void;
  bringForward(): void;
}

export interface PlayerProgramParts {
  connection: Pick<CompanionConnection, 'on' | 'send'>;
  /** Address at which the page gets a stream. */
  addressOf(path: string): string;
  screen: PlayerScreen;
  helpAddress: string;
  /** Ends the program. */
  end(): void;
}

interface Playing {
  video: Video;
  sources: Partial<Record<Quality, Source>>;
}

/**
 * One question to the client that is still open. Whoever needs a fresh address waits on done;
 * settle also stops the timer and clears the field, so that a later expiry asks again.
 */
interface Renewal {
  done: Promise<void>;
  settle(): void;
}

/**
 * In milliseconds, so 20 seconds.
 */
const RENEWAL_TAKES_AT_MOST = 20_000;

/** The player's side of the conversation with the client: which video is played, and from where. */
export class PlayerProgram implements PlayerDesk, StreamFinder {
  private playing: Playing | undefined;
  private renewal: Renewal | undefined;
  /**
   * Goes up with each video that is shown and is part of its stream paths, so paths of an earlier
   * video stop matching.
   */
  private videos = 0;

  constructor(private readonly parts: PlayerProgramParts) {
    parts.connection.on('request', (request: CompanionRequest) => this.onRequest(request));
    parts.connection.on('close', () => parts.end());
  }

  readVideo(): Video | undefined {
    return this.playing?.video;
  }

  openHelp(): void {
    this.notify(IPCMessageCommand.VIDEO_OPEN_URL, { url: this.parts.helpAddress });
  }

  report(type: PlayerEvent): void {
    const fileid = this.playing?.video.fileid;
    this.notify(IPCMessageCommand.VIDEO_REPORT, { type, fileid });
  }

  /**
   * While video 3 is played, "3/high" gives its high source and "2/high" gives nothing. Numbers
   * begin at 1, so an empty path, which counts as 0, matches no video.
   */
  find(path: string): Source | undefined {
    const [number, quality] = path.split('/');
    if (Number(number) !== this.playing?.video.number) return undefined;
    return this.playing?.sources[quality as Quality];
  }

  /** Asks the client for fresh addresses; all streams of the video share the question. */
  renew(): Promise<void> {
    this.renewal ??= this.askForAddresses();
    return this.renewal.done;
  }

  private askForAddresses(): Renewal {
    // The promise runs its function at once, so settle is already the real one when it is returned
    // below.
    let settle = (): void => {};
    const done = new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => {
        // Cleared before the rejection, so that the next call of renew sends a new question
        // instead of getting this failed promise.
        this.renewal = undefined;
        reject(new Error('The client sent no fresh address'));
      }, RENEWAL_TAKES_AT_MOST);
      settle = () => {
        clearTimeout(timer);
        this.renewal = undefined;
        resolve();
      };
    });
    const fileid = this.playing?.video.fileid;
    this.notify(IPCMessageCommand.REFRESH_PLAY_VIDEO, { fileid });
    return { done, settle };
  }

  private onRequest({ cmd, data, respond }: CompanionRequest): void {
    switch (cmd) {
      case IPCMessageCommand.REQUEST_PLAY_VIDEO: {
        const isPlayed = this.play(data as VideoPlayRequest);
        if (!isPlayed) respond({ cmd, errcode: 1, errmsg: '没有可播放的地址' });
        // Until then the client shows that the film is on its way.
        else void this.parts.screen.opened.then(() => respond({ cmd, errcode: 0, errmsg: '' }));
        return;
      }
      case IPCMessageCommand.REQUEST_VIDEO_CLOSE:
        // The answer must go out before the program ends.
        respond({ cmd, errcode: 0, errmsg: '' });
        this.parts.end();
    }
  }

  private play(request: VideoPlayRequest): boolean {
    const sources = sourcesOf(request);
    if (Object.keys(sources).length === 0) return false;
    // This is the answer to a renewal. The video keeps its number, so the addresses that the page
    // holds stay valid. The sources must change before settle, since the waiting requests look
    // them up again; a quality missing from the answer keeps its former source.
    if (this.renewal && this.playing?.video.fileid === request.fileid) {
      this.playing.sources = { ...this.playing.sources, ...sources };
      this.renewal.settle();
      return true;
    }
    // Another video takes over. Requests waiting for the former one are released, but go on only
    // after this method has replaced playing, so their old number finds nothing.
    this.renewal?.settle();
    const number = ++this.videos;
    const streams = (Object.keys(sources) as Quality[]).map((quality) => ({
      quality,
      address: this.parts.addressOf(`${number}/${quality}`),
    }));
    const { fileid, filename: title, watermark } = request;
    this.playing = { sources, video: { number, fileid, title, watermark, streams } };
    this.parts.screen.show(this.playing.video);
    this.parts.screen.bringForward();
    return true;
  }

  private notify(cmd: number, data: unknown): void {
    this.parts.connection.send(IPCMessageType.VIDEO_PLAY, { cmd, data });
  }
}

function sourcesOf(request: VideoPlayRequest): Playing['sources'] {
  const { original_url, highdefinition_url } = request;
  // A cookie of "=" has neither name nor value and counts as none.
  const cookie = request.cookie && request.cookie !== '=' ? request.cookie : '';
  // An address that is not of the web adds no key at all, so play can tell by the number of keys
  // that nothing is playable.
  return {
    ...(isWebAddress(original_url) && { original: { address: original_url, cookie } }),
    ...(isWebAddress(highdefinition_url) && { high: { address: highdefinition_url, cookie } }),
  };
}
