/*
 * Sends the same piece twice, the second time while the first still hangs in writing, and checks
 * that the file arrives once and whole.
 */
import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { Readable } from 'node:stream';
import { expect, it, onTestFinished } from 'vitest';
import type { ServiceCore } from '../part';
import { startTestService } from '../testing';
import { Deliveries } from './deliveries';

/**
 * One mebibyte, more than a file stream buffers, so that writing it makes the source pause.
 */
const content = randomBytes(1 << 20);

/**
 * Doesn't end by itself: the caller pushes null when the piece is to count as fully received.
 */
function piece(): Readable {
  const stream = new Readable({ read() {} });
  stream.push(content);
  return stream;
}

it('takes a piece again while its first try, fully received, is still being written', async () => {
  let core!: ServiceCore;
  const service = await startTestService({ moreParts: (given) => ((core = given), []) });
  onTestFinished(() => service.remove());
  const { mainFolder, tickets } = await service.addUser('mira');
  const folder = core.store.folders.byKey(mainFolder)!;
  const actor = { ...core, caller: { uin: tickets.uin, session: '', proof: {} } };
  const deliveries = new Deliveries(core);
  const file = { name: 'essay', size: content.length, modified: 0, sender: 'tom' };
  const id = await deliveries.begin(() => ({ folder, actor, arrived() {} }), file);

  const first = piece();
  const firstTry = deliveries.receive(id, 0, content.length, first);
  // The disk takes no more for now, so nobody hears that the piece has ended.
  await once(first, 'pause');
  first.push(null);
  const second = piece();
  second.push(null);
  const secondTry = deliveries.receive(id, 0, content.length, second);
  // The repetition breaks off the hanging try, which frees the turn for its own writing.
  await expect(firstTry).rejects.toThrow();
  await secondTry;
  // Exactly one file, with the hash of the whole content.
  expect(core.store.files.list(folder.id)).toMatchObject([{ sha: hash('sha1', content) }]);
});
