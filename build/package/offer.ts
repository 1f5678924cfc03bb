import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { UpdateRule } from '../../app/main/updater/updateRules';

/** Puts a rule in front of the others; an earlier one for the same version goes. */
export function offer(rule: UpdateRule, rulesFile: string): void {
  const { update_info_list: rules = [] } = existsSync(rulesFile)
    ? (JSON.parse(readFileSync(rulesFile, 'utf8')) as { update_info_list?: UpdateRule[] })
    : {};
  const others = rules.filter(({ version }) => version !== rule.version);
  mkdirSync(dirname(rulesFile), { recursive: true });
  writeFileSync(
    `${rulesFile}.new`,
    `${JSON.stringify({ update_info_list: [rule, ...others] }, null, 2)}\n`,
  );
  renameSync(`${rulesFile}.new`, rulesFile);
}
