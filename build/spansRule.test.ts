/*
 * Lints one snippet per case with the rule alone and compares the ids of the complaints with the
 * expected count. The snippets with no complaints use the monotonic clock, a time from elsewhere,
 * or `Math.abs` around the difference.
 */
import { Linter, type Rule } from 'eslint';
import { expect, it } from 'vitest';

const { spansRule } = (await import(new URL('spansRule.js', import.meta.url).href)) as {
  spansRule: Rule.RuleModule;
};

it.each([
  ['const start = Date.now(); wait(); log(Date.now() - start)', 1],
  ['const end = Date.now() + 9; while (Date.now() < end) wait()', 1],
  [
    'class A { at = 0; add(now = Date.now) { const time = now(); time - this.at; this.at = time } }',
    1,
  ],
  ['const end = performance.now() + 9; while (performance.now() < end) wait()', 0],
  ['const left = ticket.expires - Date.now()', 0],
  ['const start = Date.now(); sleep(); log(Math.abs(Date.now() - start))', 0],
])('%s gives %i complaints', (code, count) => {
  const complaints = new Linter().verify(code, {
    plugins: { zyvo: { rules: { spans: spansRule } } },
    rules: { 'zyvo/spans': 'error' },
  });
  // A snippet that doesn't parse yields a message whose `ruleId` is null, so it fails here instead
  // of counting as a complaint.
  expect(complaints.map(({ ruleId }) => ruleId)).toEqual(Array(count).fill('zyvo/spans'));
});
