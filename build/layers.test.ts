/*
 * Runs the layer rule over single lines of code as if they stood in the main window's kit, which
 * may import from the core but not from the views.
 */
import { fileURLToPath } from 'node:url';
import { Linter, type Rule } from 'eslint';
import typescript from 'typescript-eslint';
import { expect, it } from 'vitest';

const { layersRule } = (await import(new URL('layers.js', import.meta.url).href)) as {
  layersRule: Rule.RuleModule;
};
/**
 * The file needn't exist, since the rule looks only at its path.
 */
const inTheKit = fileURLToPath(new URL('../app/renderer/app/kit/some.ts', import.meta.url));

it.each([
  ["import '@core/store'", 0],
  ["import '@views/disk'", 1],
  ["export * from '../views/disk'", 1],
  ["import('@views/disk')", 1],
  ['import(`../views/${name}/index.ts`)', 1],
  ["type View = typeof import('@views/disk')", 1],
])('in the kit, %s gives %i complaints', (code, count) => {
  const config: Linter.Config = {
    files: ['**/*.ts'],
    languageOptions: { parser: typescript.parser },
    plugins: { zyvo: { rules: { layers: layersRule } } },
    rules: { 'zyvo/layers': 'error' },
  };
  const complaints = new Linter().verify(code, config, inTheKit);
  // Comparing rule names also catches a line that fails to parse, whose complaint carries no rule.
  expect(complaints.map(({ ruleId }) => ruleId)).toEqual(Array(count).fill('zyvo/layers'));
});
