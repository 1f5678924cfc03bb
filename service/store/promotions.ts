import type { Database } from './database';

/** The text link beside the account, the box over the window, and the card in the screen's corner. */
export const promotionSlots = ['link', 'box', 'card'] as const;
export type PromotionSlot = (typeof promotionSlots)[number];

export interface Promotion {
  id: number;
  link: string;
  /** The link's text, or the name of the picture. */
  text: string;
  clicks: number;
}

/** At most one promotion for each slot; a new service has none. */
export class Promotions {
  constructor(private readonly database: Database) {}

  inSlot(slot: PromotionSlot): Promotion | undefined {
    return this.database
      .prepare<[string], Promotion>('SELECT id, link, text, clicks FROM promotions WHERE slot = ?')
      .get(slot);
  }

  picture(id: number): { name: string; bytes: Buffer } | undefined {
    return this.database
      .prepare<[number], { name: string; bytes: Buffer }>(
        'SELECT text AS name, picture AS bytes FROM promotions WHERE id = ? AND picture NOT NULL',
      )
      .get(id);
  }

  put(slot: PromotionSlot, link: string, text: string, picture: Buffer | null): void {
    this.database
      .prepare('REPLACE INTO promotions (slot, link, text, picture) VALUES (?, ?, ?, ?)')
      .run(slot, link, text, picture);
  }

  remove(slot: PromotionSlot): void {
    this.database.prepare('DELETE FROM promotions WHERE slot = ?').run(slot);
  }

  countClick(id: number): void {
    this.database.prepare('UPDATE promotions SET clicks = clicks + 1 WHERE id = ?').run(id);
  }
}
