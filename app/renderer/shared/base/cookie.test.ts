// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { cookie } from './cookie';

afterEach(() => vi.restoreAllMocks());

// `%41` is the telling case: unless its percent sign is escaped when written, it reads back as
// `A`. The semicolon in `x; path=/evil` would likewise end the value early.
it.each(['plain', 'a=b=c', 'x; path=/evil', '100%', ' edge ', '中文,"q"\\', '%41', ''])(
  'reads back the value %j',
  (value) => {
    cookie.set('name', value);
    expect(cookie.get('name')).toBe(value);
  },
);

it('writes the parts of a cookie in order, always for the whole site', () => {
  const written = vi.spyOn(document, 'cookie', 'set');
  cookie.set('a', 'b', { maxAge: 5, expires: '2030-01-01T00:00:00Z', domain: 'd.e', secure: true });
  expect(written).toHaveBeenCalledWith(
    'a=b; max-age=5; expires=Tue, 01 Jan 2030 00:00:00 GMT; path=/; domain=d.e; secure',
  );
});

it('knows no cookie that is not there, and leaves broken escapes alone', () => {
  // The last escape is cut off, so decodeURIComponent throws and the raw text has to come back.
  document.cookie = 'broken=%E4%';
  expect([cookie.get('absent'), cookie.get('broken')]).toEqual([undefined, '%E4%']);
});
