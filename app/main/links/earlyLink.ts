import type { Application, Disposer } from '@shell/api';

let earlyLink: string | undefined;
export const earlyStarts: string[][] = [];
let stopKeeping: Disposer = () => {};

/**
 * Keeps what the system hands over before there is a `Client`: the first link on macOS, elsewhere
 * the arguments of every further start.
 */
export function keepEarlyLinks(
  application: Pick<Application, 'on' | 'once'>,
  platform: NodeJS.Platform = process.platform,
): void {
  if (platform === 'darwin') {
    application.once('open-url', (event, link) => {
      event.preventDefault();
      earlyLink = link;
    });
  } else {
    stopKeeping = application.on('second-instance', (argv) => void earlyStarts.push(argv));
  }
}

export function takeEarlyLink(): string | undefined {
  const link = earlyLink;
  earlyLink = undefined;
  return link;
}

export function takeEarlyStarts(): string[][] {
  stopKeeping();
  return earlyStarts.splice(0);
}
