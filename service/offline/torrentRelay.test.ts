/*
 * A tracker that names 3000 peers is asked through the relay, to show that the answer still lists
 * sixty ports.
 */
import { expect, it, onTestFinished } from 'vitest';
import { bencoded } from '@tests/samples/torrents';
import { startWebHost } from '@tests/samples/webHost';
import { Outside } from '../outside';
import { peersOf } from './compactPeers';
import { withRelay } from './torrentRelay';

it('opens no more than sixty ports, however many peers a tracker names', async () => {
  const peers = Buffer.from(
    Array.from({ length: 3000 }, (_, peer) => [127, 0, peer >> 8, peer & 255, 0, 1]).flat(),
  );
  const web = await startWebHost({}, (_, response) => response.end(bencoded({ peers })));
  onTestFinished(() => web.close());
  const outside = new Outside([web.name]);
  await withRelay(outside, { trackers: [web.address], webSeeds: [] }, async ({ tracker }) => {
    const answer = await fetch(`${tracker}?info_hash=x`);
    expect(peersOf(Buffer.from(await answer.arrayBuffer()))).toHaveLength(60);
  });
});
