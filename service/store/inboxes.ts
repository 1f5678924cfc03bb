import type { Database } from './database';
import { newKey } from './keys';

/** What makes a folder collect files from anyone who knows the key. */
export interface Inbox {
  key: string;
  folder: number;
  /** 1: its owner has stopped it. */
  is_closed: number;
  /** When it ends by itself, Unix seconds; 0: never. */
  deadline: number;
}

export class Inboxes {
  constructor(private readonly database: Database) {}

  byKey(key: string): Inbox | undefined {
    return this.database.prepare<[string], Inbox>('SELECT * FROM inboxes WHERE key = ?').get(key);
  }

  ofFolder(folder: number): Inbox | undefined {
    return this.database
      .prepare<[number], Inbox>('SELECT * FROM inboxes WHERE folder = ?')
      .get(folder);
  }

  add(folder: number): Inbox {
    this.database.prepare('INSERT INTO inboxes (key, folder) VALUES (?, ?)').run(newKey(), folder);
    return this.ofFolder(folder)!;
  }

  update(inbox: Inbox): void {
    this.database
      .prepare('UPDATE inboxes SET is_closed = @is_closed, deadline = @deadline WHERE key = @key')
      .run(inbox);
  }

  noteSender(file: number, name: string): void {
    this.database.prepare('INSERT INTO inbox_senders (file, name) VALUES (?, ?)').run(file, name);
  }

  /** The name that the visitor who brought the file gave. */
  senderOf(file: number): string | undefined {
    return this.database
      .prepare('SELECT name FROM inbox_senders WHERE file = ?')
      .pluck()
      .get(file) as string | undefined;
  }
}
