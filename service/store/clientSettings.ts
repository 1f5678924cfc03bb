import type { Database } from './database';

/** What whoever runs the service has chosen for all clients, under the keys that these know. */
export class ClientSettings {
  constructor(private readonly database: Database) {}

  all(): { key: string; value: string }[] {
    return this.database
      .prepare<[], { key: string; value: string }>('SELECT key, value FROM client_settings')
      .all();
  }

  put(key: string, value: string): void {
    this.database.prepare('REPLACE INTO client_settings VALUES (?, ?)').run(key, value);
  }

  remove(key: string): void {
    this.database.prepare('DELETE FROM client_settings WHERE key = ?').run(key);
  }
}
