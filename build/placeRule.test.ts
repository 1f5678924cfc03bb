/*
 * Lints short snippets with the rule and compares its complaints, once without `belowViews` and
 * once with it, which also refuses some reads that follow no wait.
 */
import { Linter, type Rule } from 'eslint';
import { expect, it } from 'vitest';

const { placeRule } = (await import(new URL('placeRule.js', import.meta.url).href)) as {
  placeRule: Rule.RuleModule;
};

// The last row passes even below the views: from `curTeamNode` the rule climbs through
// `?.getTeamUin()` up to the `===`, and comparing is allowed.
it.each([
  ['async (state) => { const team = state.curTeamNode; await invite(team); }', 0, 0],
  ['async (state, team) => { await wait(); return state.curTeamNode === team; }', 0, 0],
  ['async (state) => { await wait(); invite(state.curTeamNode); }', 1, 1],
  ['async (state) => { await wait(); const { curNode } = state; }', 1, 1],
  ['async () => { const place = here(); await wait(); upload(place); }', 0, 0],
  ['async () => { await wait(); upload(here()); }', 1, 1],
  ['upload(store.state.nav.curModAlias)', 0, 1],
  ['const { curModAlias } = store.state.nav', 0, 1],
  ['invite(store.state.team.curTeamNode)', 0, 1],
  ['const isOpen = state.team.curTeamNode?.getTeamUin() === uin', 0, 0],
])('%s gives %i complaints in a view, and %i below', (code, inView, below) => {
  const complaints = (belowViews: boolean) =>
    new Linter().verify(code, {
      plugins: { zyvo: { rules: { place: placeRule } } },
      rules: { 'zyvo/place': ['error', { belowViews }] },
    });
  // Comparing names instead of a mere count makes a snippet that doesn't parse fail here, as
  // ESLint reports that with a `ruleId` of null.
  expect(complaints(false).map(({ ruleId }) => ruleId)).toEqual(Array(inView).fill('zyvo/place'));
  expect(complaints(true).map(({ ruleId }) => ruleId)).toEqual(Array(below).fill('zyvo/place'));
});
