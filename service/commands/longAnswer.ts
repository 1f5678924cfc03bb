import { setImmediate as nextTurn } from 'node:timers/promises';
import type { CommandContext } from './command';

/** Entries that are read in one go; other requests have their turn before the next ones. */
export const partLength = 1000;

/**
 * Encodes a long list part by part, until `encodeNext` answers nothing. All parts show the drive at
 * one moment, whatever changes in the meantime.
 */
export async function encodeInParts(
  context: CommandContext,
  encodeNext: (reader: CommandContext) => Uint8Array | undefined,
): Promise<Uint8Array[]> {
  const store = context.store.snapshot();
  try {
    const reader = { ...context, store };
    const parts: Uint8Array[] = [];
    for (let part = encodeNext(reader); part; part = encodeNext(reader)) {
      parts.push(part);
      await nextTurn();
    }
    return parts;
  } finally {
    store.close();
  }
}
