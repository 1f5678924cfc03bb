import type { Database } from './database';

/** The id by which clients know the notice that the space is used up; stored ones lie above it. */
export const SPACE_USED_UP = 2;

export interface ServiceNotice {
  id: number;
  /** One line above the files, or a small page over the window. */
  kind: 'bar' | 'popup';
  title: string;
  text: string;
  link: string;
}

/** What the service tells everybody: one notice of each kind, until a user has read it. */
export class ServiceNotices {
  constructor(private readonly database: Database) {}

  /** Takes the place of the notice of its kind. */
  publish(notice: Omit<ServiceNotice, 'id'>): void {
    this.withdraw(notice.kind);
    this.database
      .prepare(
        `INSERT INTO service_notices (id, kind, title, text, link)
         SELECT coalesce(max(id), ${SPACE_USED_UP}) + 1, @kind, @title, @text, @link
         FROM service_notices`,
      )
      .run(notice);
  }

  withdraw(kind: ServiceNotice['kind']): void {
    this.database.prepare('UPDATE service_notices SET is_shown = 0 WHERE kind = ?').run(kind);
  }

  byId(id: number): ServiceNotice | undefined {
    return this.database
      .prepare<[number], ServiceNotice>('SELECT * FROM service_notices WHERE id = ?')
      .get(id);
  }

  unread(kind: ServiceNotice['kind'], uin: number): ServiceNotice | undefined {
    return this.database
      .prepare<[string, number], ServiceNotice>(
        `SELECT * FROM service_notices WHERE kind = ? AND is_shown
         AND NOT EXISTS (SELECT 1 FROM service_notices_read WHERE notice = id AND uin = ?)`,
      )
      .get(kind, uin);
  }

  markRead(id: number, uin: number): void {
    this.database
      .prepare(
        'INSERT OR IGNORE INTO service_notices_read SELECT id, ? FROM service_notices WHERE id = ?',
      )
      .run(uin, id);
  }
}
