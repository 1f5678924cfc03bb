/*
 * Drives `NativePlayer` over a fake channel: the tests emit 'ready', 'idle', 'exit' or a request
 * in the place of the player program. `events` records what the player emits, and for requests
 * also the reply, in the order in which they happen.
 */
import { EventEmitter } from 'node:events';
import { beforeEach, expect, it } from 'vitest';
import type { VideoPlayRequest } from '@bridge';
import { IPCMessageCommand as Command, IPCMessageType } from '../companions';
import { NativePlayer } from './nativePlayer';

let channel: EventEmitter & { sent: unknown[]; destroyed: number };
let player: NativePlayer;
let events: unknown[];

beforeEach(() => {
  events = [];
  channel = Object.assign(new EventEmitter(), {
    sent: [] as unknown[],
    destroyed: 0,
    // Only a close request is answered; a play stays pending until a later request or the player's
    // end settles it.
    send: (_type: number, body: unknown, answered: (answer: unknown) => void) => {
      channel.sent.push(body);
      if ((body as { cmd: number }).cmd === Command.REQUEST_VIDEO_CLOSE) answered(null);
    },
    // Empties the record as a real queue would be emptied, so `sent` shows just what is still to
    // be delivered.
    clear: () => channel.sent.splice(0),
    destroy: () => channel.destroyed++,
  });
  player = new NativePlayer(channel as never);
  for (const name of ['close', 'refresh', 'openUrl', 'report']) {
    player.on(name, (data) => events.push([name, data]));
  }
});

// The order is checked, too: refresh and report are answered before their event, an address after
// it. An address that is not a web one is answered without an event, and an unhandled command gets
// neither.
it.each([
  [Command.REFRESH_PLAY_VIDEO, { fileid: 'f' }, ['answered', ['refresh', { fileid: 'f' }]]],
  [Command.VIDEO_REPORT, { type: 'play' }, ['answered', ['report', { type: 'play' }]]],
  [Command.VIDEO_OPEN_URL, { url: 'https://a.b/' }, [['openUrl', 'https://a.b/'], 'answered']],
  [Command.VIDEO_OPEN_URL, { url: 'file:///etc/passwd' }, ['answered']],
  [Command.REQUEST_LOGIN, null, []],
])('takes request %i with %o from the player', (cmd, data, expected) => {
  const reply = () => events.push('answered');
  channel.emit(String(IPCMessageType.VIDEO_PLAY), { cmd, data }, reply);
  expect(events).toEqual(expected);
});

it('plays the latest of the films asked for while the player starts, and leaves nobody waiting', async () => {
  const play = (fileid: string) => player.play({ fileid } as VideoPlayRequest);
  const first = play('first');
  const second = play('second');
  expect(channel.sent).toEqual([{ cmd: Command.REQUEST_PLAY_VIDEO, data: { fileid: 'second' } }]);
  // The second play has settled the first with nothing, before the program was ready.
  await first;
  channel.emit('ready');
  channel.emit('idle');
  // The end of the player settles the last waiting request.
  await second;
});

it('ends once, whether the user or the client closes it', async () => {
  channel.emit('ready');
  await player.close();
  // `close` has ended the player already, so neither signal emits or destroys a second time.
  channel.emit('idle');
  channel.emit('exit');
  expect(events).toEqual([['close', undefined]]);
  expect(channel.destroyed).toBe(1);
});

// An 'exit' with no 'ready' before it rejects the waiting play; the settling that follows in
// `end_` no longer changes that promise.
it('says so when the player cannot be started', async () => {
  const playing = player.play({} as VideoPlayRequest);
  channel.emit('exit');
  await expect(playing).rejects.toMatchObject({ msg: '视频播放器无法启动' });
  expect(events).toEqual([['close', undefined]]);
});
