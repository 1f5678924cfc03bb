/**
 * What a page sees of the shell: the global `desktop`.
 *
 * The functions of this folder are sent to the page as text, so each of them may use nothing but
 * its arguments and what every page has.
 */
import type { Call, Delivery, Releases } from '../remote/wire';
import type { locateFiles } from './locateFiles';
import type { createOutbox } from './outbox';
import type { createRemote } from './remoteObjects';

export interface Desktop {
  /** Listens to messages of the main process. The listener gets the event, then the arguments. */
  on(channel: string, listener: MessageListener): void;
  off(channel: string, listener: MessageListener): void;
  send(channel: string, ...args: unknown[]): void;
  /** Blocks the page until the main process has answered. */
  sendSync(channel: string, ...args: unknown[]): unknown;
  /** The published objects of the main process; each of their methods is a `RemoteFunction`. */
  readonly remote: { get(name: string): unknown };
  /** Where dropped or chosen files and folders lie; an empty text for one that the page made itself. */
  filePaths(files: readonly File[]): Promise<string[]>;
  /** The file that the page's next drag may carry (`ShellWindow.lend`). Each is given once. */
  lentFile(): File | undefined;
}

export type MessageListener = (event: { channel: string }, ...args: never[]) => void;

declare global {
  var desktop: Desktop;
}

/** What a page tells the shell without waiting. */
export type PageNote =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'post'; promise: number; call: Call }
  | { kind: 'release'; objects: Releases }
  | { kind: 'files' }
  | { kind: 'window'; event: 'focus' | 'blur' | 'resize' }
  | { kind: 'close' }
  | { kind: 'bounds'; x: number; y: number; width: number; height: number }
  | { kind: 'leave'; address: string; from: string }
  | { kind: 'open'; address: string; frameName: string }
  | { kind: 'context-menu'; x: number; y: number; isEditable: boolean; selectionText: string }
  | { kind: 'accelerator'; index: number }
  | { kind: 'menu'; choice: number };

export interface PageRequest {
  /** Proves that the document speaks which the shell has answered last. References end with it. */
  visit: string;
  /** How many notes of this visit came before these. */
  first: number;
  notes: PageNote[];
}

export interface PageSettings {
  accelerators: string[];
  questionPath: string;
  binding: string;
}

export interface PageParts {
  createOutbox: typeof createOutbox;
  createRemote: typeof createRemote;
  locateFiles: typeof locateFiles;
  watchWindow: (
    note: (note: PageNote) => void,
    accelerators: string[],
  ) => { setAccelerators: (keys: string[]) => void };
}

export function installDesktop(visit: string, settings: PageSettings, parts: PageParts): void {
  const { questionPath, binding } = settings;
  const scope = window as unknown as Record<string, unknown>;
  const post = scope[binding] as (text: string) => void;
  delete scope[binding];
  const listeners = new Map<string, Set<MessageListener>>();

  const { note, ask, taken } = parts.createOutbox(visit, post, (text) => {
    const request = new XMLHttpRequest();
    request.open('POST', questionPath, false);
    request.send(text);
    if (request.status !== 200) throw new Error('The main process did not answer');
    return request.responseText;
  });
  const remote = parts.createRemote(
    ask,
    (promise, call) => note({ kind: 'post', promise, call }),
    (objects) => note({ kind: 'release', objects }),
  );
  const files = parts.locateFiles(() => note({ kind: 'files' }));
  const keys = parts.watchWindow(note, settings.accelerators);

  const receive = (delivery: Delivery): void => {
    if (delivery.kind === 'taken')
      return delivery.visit === visit ? taken(delivery.count) : undefined;
    if (delivery.kind !== 'message') return remote.receive(delivery);
    for (const listener of [...(listeners.get(delivery.channel) ?? [])]) {
      try {
        listener({ channel: delivery.channel }, ...(delivery.args as never[]));
      } catch (error) {
        reportError(error);
      }
    }
  };

  const lentFiles = Object.assign(document.createElement('input'), { type: 'file' });
  const desktop: Desktop = {
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set();
      listeners.set(channel, known.add(listener));
    },
    off(channel, listener) {
      listeners.get(channel)?.delete(listener);
    },
    send: (channel, ...args) => note({ kind: 'send', channel, args }),
    sendSync(channel, ...args) {
      const answer = ask({ kind: 'ask', channel, args });
      return 'error' in answer ? remote.open(answer) : answer.value;
    },
    remote: { get: (name) => remote.open(ask({ kind: 'get', name })) },
    filePaths: files.filePaths,
    lentFile() {
      const file = lentFiles.files?.[0];
      lentFiles.value = '';
      return file;
    },
  };
  Object.defineProperty(window, 'desktop', { value: Object.freeze(desktop) });
  Object.defineProperty(window, '__desktop', {
    value: Object.freeze({
      deliver: (text: string) => (JSON.parse(text) as Delivery[]).forEach(receive),
      askedFiles: files.asked,
      foundPaths: files.found,
      answerPaths: files.answered,
      lentFiles,
      setAccelerators: keys.setAccelerators,
      note,
    }),
  });
}
