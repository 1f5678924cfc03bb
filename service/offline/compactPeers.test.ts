/*
 * Broken bencoding, from an empty answer to 100,000 nested lists, must throw instead of looping.
 */
import { expect, it } from 'vitest';
import { peersOf } from './compactPeers';

it.each(['', 'd', 'd5:peers', 'd5:peers99:xe', 'd-3:xe', 'd5:other-9:xe', 'l'.repeat(100_000)])(
  'comes to an end with the broken answer "%.20s"',
  (answer) => expect(() => peersOf(Buffer.from(answer))).toThrow(),
);
