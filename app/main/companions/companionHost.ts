/** What the channels need of the running client. */
export interface CompanionHost {
  isSignedIn(): boolean;
  quit(): void;
  /** Opens a file with the system's own means. */
  openPath(path: string): void;
  onWillQuit(listener: () => void): void;
}

const beforeConnection: CompanionHost = {
  isSignedIn: () => false,
  quit: () => process.exit(),
  openPath: () => undefined,
  onWillQuit: (listener) => void process.once('exit', listener),
};

let connected = beforeConnection;

/** The channels open before the client is complete, so the client connects itself when it is. */
export function connectCompanionHost(host: CompanionHost): void {
  connected = host;
}

export const companionHost: CompanionHost = {
  isSignedIn: () => connected.isSignedIn(),
  quit: () => connected.quit(),
  openPath: (path) => connected.openPath(path),
  onWillQuit: (listener) => connected.onWillQuit(listener),
};
