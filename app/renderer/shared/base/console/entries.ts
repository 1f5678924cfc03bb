export const levels = ['log', 'error', 'warn', 'debug', 'dir'] as const;
export type Level = (typeof levels)[number];

export interface Entry {
  level: Level;
  args: readonly unknown[];
  namespace?: string;
}

const MOST_ENTRIES_PER_LEVEL = 2000;

/** What the window's loggers wrote, by level. Of a long session the latest are kept. */
export class EntryCache {
  private readonly byLevel = new Map<Level, Entry[]>();

  add(entry: Entry): void {
    const entries = this.byLevel.get(entry.level) ?? [];
    this.byLevel.set(entry.level, entries);
    entries.push(entry);
    if (entries.length > MOST_ENTRIES_PER_LEVEL) entries.splice(0, entries.length / 4);
  }

  ofLevel(level: Level): readonly Entry[] {
    return this.byLevel.get(level) ?? [];
  }

  ofNamespace(namespace: string): readonly Entry[] {
    return this.all().filter((entry) => entry.namespace === namespace);
  }

  /** Level by level, in the order in which the levels were first used. */
  all(): readonly Entry[] {
    return [...this.byLevel.values()].flat();
  }
}
