/*
 * Feeds whole answers to a `ResponseReader`, in one piece or cut into equal steps, and compares
 * the body that comes out.
 */
import { expect, it } from 'vitest';
import { ResponseReader } from './responseReader';

const head = 'HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n';

function read(answer: string, step = answer.length): { body: string; isDone: boolean } {
  let body = '';
  const reader = new ResponseReader((part) => (body += part.toString()));
  for (let at = 0; at < answer.length; at += step) {
    reader.read(Buffer.from(answer.slice(at, at + step)));
  }
  return { body, isDone: reader.isDone };
}

it('reads a chunked answer wherever the network cuts it', () => {
  // The first chunk holds `0\r\n`, which must not pass for the last one. `A` is hexadecimal for
  // ten bytes, and a trailer follows the end.
  const answer = `${head}3;a=b\r\n0\r\n\r\nA\r\n0123456789\r\n0\r\nDigest: 1\r\n\r\n`;
  for (let step = 1; step <= answer.length; step++) {
    expect(read(answer, step)).toEqual({ body: '0\r\n0123456789', isDone: true });
  }
  // Without the final empty line the trailer may still go on.
  expect(read(answer.slice(0, -2)).isDone).toBe(false);
});

// A negative size, no number, more data than announced, bytes after the end, and a size line that
// doesn't end.
it.each(['-1\r\n', 'x\r\n', '1\r\nab\r\n', '0\r\n\r\nmore', '1'.repeat(9000)])(
  'refuses the broken chunks %#',
  (chunks) => expect(() => read(head + chunks)).toThrow(),
);
