/*
 * Reads small expressions over one fixed set of objects and writes awkward values as text. An
 * expected `undefined` in the table stands for a refusal, which may be an error or a plain
 * undefined result.
 */
import { expect, it, vi } from 'vitest';
import { readExpression } from './readExpression';
import { toText } from './toText';

const log = vi.fn(() => 'written');
const objects = { _console: { log }, cache: { log: [{ args: ['a', { deep: 7 }] }] } };

it.each([
  ['cache.log[0].args[1].deep', 7],
  ['cache["log"].length', 1],
  ['_console.log("x, y", cache.log[0].args[0])', 'written'],
  ['(', undefined],
  ['cache.constructor', undefined],
  ['window', undefined],
  ['_console.log.constructor("return 1")()', undefined],
  ['cache.log.map(1)', undefined],
])('reads %s', (text, value) => {
  const read = () => readExpression(text, objects);
  // If `read` throws, its error satisfies `toThrow`; if it returns undefined, the failing
  // `toBeDefined` does. A defined value fails the test.
  if (value === undefined) expect(() => expect(read()).toBeDefined()).toThrow();
  else expect(read()).toBe(value);
});

it('writes any value as text, also one that holds itself', () => {
  const loop: Record<string, unknown> = { name: 'n', list: [1, null, undefined, {}] };
  loop.self = loop;
  expect(toText(loop)).toBe('name: nlist: [1,null,undefined,{}]self: …');
  expect(toText(Object.create({ inherited: 1 }))).toBe('[object Object]');
});
