/**
 * `npm run bench [name …]`: one line a figure: name, figure, aim, and "ok" or "short". Every file
 * beside this one exports `measure`; figures are ratios within one run, over data it makes itself.
 * `name:case` runs one case of a benchmark that has several.
 */
import { readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export interface Figure {
  name: string;
  figure: number;
  aim: number;
  /** Whether the figure should stay below the aim or reach it. */
  better: 'lower' | 'higher';
  /** Shown behind the line: what was compared. */
  note?: string;
}

interface Bench {
  measure(isWanted: (name: string) => boolean): Promise<Figure[]>;
}

const folder = dirname(fileURLToPath(import.meta.url));
const wanted = process.argv.slice(2).map((wish) => wish.split(':'));
const all = readdirSync(folder)
  .filter((file) => file.endsWith('.ts') && file !== 'index.ts')
  .map((file) => basename(file, '.ts'));
const unknown = wanted.filter(([wish]) => !all.includes(wish));
if (unknown.length > 0) {
  console.error(`No benchmark is called "${unknown.join('", "')}". There are: ${all.join(', ')}`);
  process.exit(2);
}
const names = all.filter((name) => wanted.length === 0 || wanted.some(([wish]) => wish === name));

for (const name of names) {
  const bench = (await import(join(folder, `${name}.ts`))) as Bench;
  const cases = wanted.flatMap(([wish, ...named]) => (wish === name ? named : []));
  const isWanted = (one: string) => cases.length === 0 || cases.includes(one);
  try {
    for (const figure of await bench.measure(isWanted)) print(figure);
  } catch (error) {
    console.error(`${name} failed:`, error);
    process.exitCode = 1;
  }
}
process.exit();

function print({ name, figure, aim, better, note }: Figure): void {
  const reached = better === 'lower' ? figure <= aim : figure >= aim;
  const line = [name.padEnd(66), figure.toFixed(2).padStart(9), aim.toFixed(2).padStart(9)];
  console.log(`${line.join(' ')}  ${reached ? 'ok' : 'short'}${note ? `  (${note})` : ''}`);
}
