/** What the program tells the service about itself. */
export class AppInfoObject {
  /**
   * Starts empty: a value that was not set has no key here, and setting one again replaces it.
   * `readonly` holds the object, not its entries.
   */
  readonly values: Record<string, string | number> = {};

  SetAppId(id: number): void {
    this.values.id = id;
  }

  SetAppName(name: string): void {
    this.values.name = name;
  }

  SetAppType(type: number): void {
    this.values.type = type;
  }

  SetAppVersion(version: string): void {
    this.values.version = version;
  }

  SetKua(text: string): void {
    this.values.kua = text;
  }

  SetChannel(channel: string): void {
    this.values.channel = channel;
  }
}
