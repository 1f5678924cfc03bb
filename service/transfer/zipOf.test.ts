/*
 * Checks that an archive breaks off, instead of ending as if complete, when the caller loses the
 * right to read during the look-up.
 */
import { finished } from 'node:stream/promises';
import { expect, it, onTestFinished } from 'vitest';
import type { Rights } from '../rights';
import { startTestService } from '../testing';
import type { BlobStore } from './blobStore';
import { zipOf } from './zipOf';

it('gives nobody a part as the whole who was put out while the items were looked up', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const { mainFolder, tickets } = await service.addUser('mira');
  const { store } = service;
  const folder = store.folders.add(store.folders.byKey(mainFolder)!, 'empty', tickets.uin);
  const chosen = { folders: [folder.key], files: [service.addFile(mainFolder, 'a').key] };
  let asked = 0;
  // Yes for the folder, no from then on: the file is skipped, and the last question about the
  // folder breaks the archive off.
  const rights = { allows: () => (asked += 1) === 1, sightIn: () => undefined };
  const caller = { uin: tickets.uin, session: '', proof: {} };
  const actor = { store, rights: rights as unknown as Rights, caller };
  // An empty blob store is enough, since no file gets as far as its content.
  const archive = zipOf(tickets.uin, actor, {} as BlobStore, chosen).resume();
  await expect(finished(archive)).rejects.toThrow('no longer holds');
});
