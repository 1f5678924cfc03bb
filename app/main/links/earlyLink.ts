import type { Application } from '../../shell/api';

let earlyLink: string | undefined;

/** Keeps the first link that the system hands over before there is a `Client` (macOS). */
export function keepEarlyLink(application: Pick<Application, 'once'>): void {
  application.once('open-url', (event, link) => {
    event.preventDefault();
    earlyLink = link;
  });
}

export function takeEarlyLink(): string | undefined {
  const link = earlyLink;
  earlyLink = undefined;
  return link;
}
