/**
 * `npm run bench [name …]`: one line a figure: name, figure, aim, and "ok" or "short". Every file
 * beside this one exports `measure`; figures are ratios within one run, over data it makes itself.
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

const folder = dirname(fileURLToPath(import.meta.url));
const wanted = process.argv.slice(2);
const names = readdirSync(folder)
  .filter((file) => file.endsWith('.ts'))
  .map((file) => basename(file, '.ts'))
  .filter((name) => name !== 'index' && (wanted.length === 0 || wanted.includes(name)));

for (const name of names) {
  const bench = (await import(join(folder, `${name}.ts`))) as { measure(): Promise<Figure[]> };
  for (const figure of await bench.measure()) print(figure);
}
process.exit(0);

function print({ name, figure, aim, better, note }: Figure): void {
  const reached = better === 'lower' ? figure <= aim : figure >= aim;
  const line = [name.padEnd(66), figure.toFixed(2).padStart(9), aim.toFixed(2).padStart(9)];
  console.log(`${line.join(' ')}  ${reached ? 'ok' : 'short'}${note ? `  (${note})` : ''}`);
}
