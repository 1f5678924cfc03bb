/*
 * Announces to a tracker over UDP in two exchanges: the first obtains a connection id, the second
 * sends the announcement under that id and brings the peers. Both go through `exchange`, which
 * repeats a datagram until its answer arrives or the signal aborts. The HTTP query is turned into
 * the fixed binary layout by `announcement`. The socket is closed however the asking ends.
 */
import { randomBytes } from 'node:crypto';
import type { Socket } from 'node:dgram';
import { once } from 'node:events';
import type { Outside } from '../outside';
import { readPeers, type Peer } from './compactPeers';

/**
 * Stands where the connection id goes as long as the tracker has given none.
 */
const PROTOCOL = Buffer.from('0000041727101980', 'hex');
const Action = { connect: 0, announce: 1 } as const;
/**
 * The place in this list is the number that is sent: "started" is 2, and an unknown or absent
 * event becomes 0.
 */
const events = ['', 'completed', 'started', 'stopped'];
/** Datagrams get lost; each is sent again after so many milliseconds. */
const PATIENCE = 3000;

/** Asks a tracker that speaks by datagrams what the query of an HTTP announcement asks. */
export async function askUdpTracker(
  outside: Outside,
  address: string,
  query: string,
  signal: AbortSignal,
): Promise<Peer[]> {
  const { hostname, port } = new URL(address);
  const socket = await outside.datagrams(hostname, Number(port) || 80);
  try {
    const greeting = await exchange(socket, PROTOCOL, Action.connect, Buffer.alloc(0), signal);
    // The tracker's connection id follows the four bytes of action and the four of the mark.
    const connection = greeting.subarray(8, 16);
    const answer = await exchange(socket, connection, Action.announce, announcement(query), signal);
    return readPeers(answer.subarray(20));
  } finally {
    socket.close();
  }
}

async function exchange(
  socket: Socket,
  connection: Buffer,
  action: number,
  content: Buffer,
  signal: AbortSignal,
): Promise<Buffer> {
  // Made once, outside `send`, so that an answer to any of the repeated datagrams is recognised.
  const mark = Buffer.concat([numberOf(action), randomBytes(4)]);
  const send = () => socket.send(Buffer.concat([connection, mark, content]));
  const again = setInterval(send, PATIENCE);
  send();
  try {
    for (;;) {
      const [answer] = (await once(socket, 'message', { signal })) as [Buffer];
      // Answers with another mark, such as a late one to the exchange before, are skipped. The
      // right mark with another action is a refusal.
      if (answer.subarray(4, 8).equals(mark.subarray(4))) {
        if (answer.subarray(0, 4).equals(mark.subarray(0, 4))) return answer;
        throw new Error('The tracker refuses');
      }
    }
  } finally {
    clearInterval(again);
  }
}

function announcement(query: string): Buffer {
  // Values stay percent-escaped here; a missing one is an empty string, which `large` turns into
  // 0.
  const field = (name: string) => new RegExp(`[?&]${name}=([^&]*)`).exec(query)?.[1] ?? '';
  const large = (name: string) => {
    const bytes = Buffer.alloc(8);
    bytes.writeBigUInt64BE(BigInt(field(name) || 0));
    return bytes;
  };
  const port = Buffer.alloc(2);
  port.writeUInt16BE(Number(field('port')));
  // The order and widths are fixed by the protocol. With a hash and a peer id of 20 bytes each,
  // the whole is 82 bytes long.
  return Buffer.concat([
    unescaped(field('info_hash')),
    unescaped(field('peer_id')),
    large('downloaded'),
    large('left'),
    large('uploaded'),
    numberOf(Math.max(0, events.indexOf(field('event')))),
    Buffer.alloc(8),
    numberOf(0xffffffff),
    port,
  ]);
}

function numberOf(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

/** The bytes themselves, which are no text. */
function unescaped(text: string): Buffer {
  // "%ff" becomes the character 255 and then the single byte ff. `decodeURIComponent` would throw
  // on it, as it expects UTF-8.
  const bytes = text.replace(/%([0-9a-f]{2})/gi, (_, hex: string) =>
    String.fromCharCode(parseInt(hex, 16)),
  );
  return Buffer.from(bytes, 'latin1');
}
