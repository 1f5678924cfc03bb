/** The arguments with which the client starts again; links and uploads that were handled are left out. */
export class RelaunchOptions {
  private readonly options_: string[];

  constructor(commandLine: readonly string[]) {
    this.options_ = commandLine
      .slice(1)
      .filter((entry, index, all) => entry !== 'menushell' && all[index - 1] !== 'menushell')
      .filter((entry) => !entry.includes('zyvo://'));
  }

  get(): string[] {
    return [...this.options_];
  }

  /** An option replaces the first entry that holds the key; without one it is appended. */
  add(options: string | string[], key?: string): void {
    for (const option of [options].flat()) {
      const place = key ? this.options_.findIndex((entry) => entry.includes(key)) : -1;
      if (place < 0) this.options_.push(option);
      else this.options_[place] = option;
    }
  }
}

const ofThisProcess = new RelaunchOptions(process.argv.slice(1));

export function relaunchOptions(): string[] {
  return ofThisProcess.get();
}

export function addRelaunchOptions(options: string | string[], key?: string): void {
  ofThisProcess.add(options, key);
}
