const LENGTH = 6;
/** Trackers usually name fifty. */
const MOST_PEERS = 200;

export interface Peer {
  host: string;
  port: number;
}

/** The peers in a tracker's answer, a bencoded dictionary. Throws when it is none. */
export function peersOf(answer: Buffer): Peer[] {
  const text = answer.toString('latin1');
  for (let place = 1; text[place] !== 'e';) {
    const key = endOf(text, place);
    const value = endOf(text, key);
    if (text.slice(place, key) === '5:peers') {
      const start = text.indexOf(':', key) + 1;
      return /\d/.test(text[key]) ? readPeers(answer.subarray(start, value)) : [];
    }
    place = value;
  }
  return [];
}

export function readPeers(list: Buffer): Peer[] {
  const length = Math.min(MOST_PEERS, Math.floor(list.length / LENGTH));
  return Array.from({ length }, (_, index) => {
    const entry = list.subarray(index * LENGTH, (index + 1) * LENGTH);
    return { host: entry.subarray(0, 4).join('.'), port: entry.readUInt16BE(4) };
  });
}

/** A tracker's answer that names peers on this machine. */
export function answerWithPorts(ports: number[], interval: number): Buffer {
  const list = Buffer.alloc(ports.length * LENGTH);
  for (const [index, port] of ports.entries()) {
    list.set([127, 0, 0, 1], index * LENGTH);
    list.writeUInt16BE(port, index * LENGTH + 4);
  }
  const head = `d8:intervali${interval}e5:peers${list.length}:`;
  return Buffer.concat([Buffer.from(head), list, Buffer.from('e')]);
}

/** Where the bencoded value ends that begins at `place`. */
function endOf(text: string, place: number): number {
  const kind = text[place];
  if (kind === 'i') return after(text, 'e', place);
  if (kind === 'l' || kind === 'd') {
    let next = place + 1;
    while (text[next] !== 'e') next = endOf(text, next);
    return next + 1;
  }
  const start = after(text, ':', place);
  const length = text.slice(place, start - 1);
  const end = start + Number(length);
  // A length below zero would lead back, and round for ever.
  if (!/^\d+$/.test(length) || end > text.length)
    throw new Error('The tracker sends no bencoded answer');
  return end;
}

function after(text: string, mark: string, place: number): number {
  const found = text.indexOf(mark, place);
  if (found < 0) throw new Error('The tracker sends no bencoded answer');
  return found + 1;
}
