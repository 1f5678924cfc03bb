/** A named channel to the main process. */
export class Channel {
  constructor(private readonly name: string) {}

  listen(listener: (message: unknown) => void): void {
    desktop.on(this.name, (_event, message) => listener(message));
  }

  send(message: unknown): void {
    desktop.send(this.name, message);
  }
}
