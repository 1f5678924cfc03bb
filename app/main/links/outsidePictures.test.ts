/*
 * Checks which pictures a window loads directly, shown by `undefined`, and which are led through
 * the service's gateway with its authorization.
 */
import { expect, it } from 'vitest';
import { outsidePictures } from './outsidePictures';

const find = outsidePictures({
  serviceAddress: 'http://zyvo.test:81',
  trusted: ['', 'gate.test', 'https://static.test/emoticons'],
  authorization: () => 'Ticket 1 a',
});

it.each([
  ['http://zyvo.test:81/notepic/a', undefined],
  ['http://pic.zyvo.test:81/a', undefined],
  ['https://gate.test/mv_tls_gate=a.test/b', undefined],
  ['https://static.test/a.png', undefined],
  ['https://a.test/b?c=http://zyvo.test:81/#d', 'a.test/b?c=http://zyvo.test:81/'],
  // Somebody else may listen there.
  ['http://zyvo.test:82/a', 'zyvo.test:82/a'],
  ['http://zyvo.test:81/mv_tls_gate=a.test/b', 'a.test/b'],
  ['https://old.test/mv_tls_gate=a.test/b', 'a.test/b'],
])('asks for the picture %s by the service as %s', (address, wanted) => {
  const led = wanted && {
    url: `http://zyvo.test:81/mv_tls_gate=${wanted}`,
    headers: { accept: 'image/*', authorization: 'Ticket 1 a' },
  };
  expect(find(address)).toEqual(led);
});
