/**
 * `npm run bench [name …]`: one line a figure: name, figure, aim, and "ok" or "short". Every file
 * beside this one is a benchmark; figures are ratios within one run, over data it makes itself.
 * `name:case` runs one case of a benchmark that has several. Whatever fails leaves the others their
 * turn and their figures, and shows in the exit code.
 */
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { cpus } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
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

/** A case may tell each figure as soon as it is known: what fails later doesn't take it along. */
export type Measure = () => AsyncIterable<Figure> | Promise<Figure[]>;

/** Each case has programs and data of its own. Without `cases`, `measure` is the only one. */
type Bench = { cases: Record<string, Measure> } | { measure: Measure };

/** Nothing that hangs keeps the other benchmarks from their turn for longer. */
const LONGEST_RUN = 2 * 3_600_000;
/** Of the machine's processors. What others do beyond that falsifies the figures. */
const BEARABLE = 0.15;

// Where they are set, each Node.js program reads them at its start for 60 ms, and no peer beside it does.
delete process.env.NODE_EXTRA_CA_CERTS;

const script = fileURLToPath(import.meta.url);
const wishes = process.argv.slice(2).map((wish) => wish.split(':'));
const names = readdirSync(dirname(script))
  .filter((file) => file.endsWith('.ts') && file !== basename(script))
  .map((file) => basename(file, '.ts'));
const wanted = names.filter(
  (name) => wishes.length === 0 || wishes.some(([wish]) => wish === name),
);
for (const [wish] of wishes) if (!names.includes(wish)) unknown(wish, names);

// A case that failed may leave work behind, whose failure is nothing to the next.
process.on('unhandledRejection', (error) => {
  console.error(error);
  process.exitCode = 1;
});

if (wanted.length === 1) await run(wanted[0]);
else {
  // In processes of their own: none meets the memory, or the end, of another.
  for (const name of wanted) {
    const own = wishes.filter(([wish]) => wish === name).map((wish) => wish.join(':'));
    const args = [...process.execArgv, script, ...(own.length > 0 ? own : [name])];
    const options = { stdio: 'inherit', timeout: LONGEST_RUN } as const;
    if (spawnSync(process.execPath, args, options).status !== 0) process.exitCode = 1;
  }
}
process.exit();

async function run(name: string): Promise<void> {
  const bench = (await import(join(dirname(script), `${name}.ts`))) as Bench;
  const cases = 'cases' in bench ? bench.cases : { [name]: bench.measure };
  const chosen = wishes.flatMap(([, ...named]) => named);
  for (const each of chosen) if (!(each in cases)) unknown(each, Object.keys(cases));
  for (const each of chosen.length > 0 ? chosen : Object.keys(cases)) {
    const before = await otherWork();
    try {
      for await (const figure of await cases[each]()) print(figure);
    } catch (error) {
      console.error(`${name}:${each} failed:`, error);
      process.exitCode = 1;
    }
    const busy = Math.max(before, await otherWork());
    if (busy > BEARABLE) {
      const share = `${Math.round(100 * busy)}%`;
      console.error(`${name}:${each} says little: other programs kept the machine ${share} busy`);
    }
  }
}

function unknown(wish: string, known: string[]): never {
  console.error(`No benchmark is called "${wish}". There are: ${known.join(', ')}`);
  process.exit(2);
}

/** The part of the processors that is taken while nothing is measured. */
async function otherWork(): Promise<number> {
  const idle = () => cpus().reduce((sum, { times }) => sum + times.idle, 0);
  const [started, before] = [performance.now(), idle()];
  await delay(1000);
  return 1 - (idle() - before) / ((performance.now() - started) * cpus().length);
}

function print({ name, figure, aim, better, note }: Figure): void {
  const reached = better === 'lower' ? figure <= aim : figure >= aim;
  const line = [name.padEnd(66), figure.toFixed(2).padStart(9), aim.toFixed(2).padStart(9)];
  console.log(`${line.join(' ')}  ${reached ? 'ok' : 'short'}${note ? `  (${note})` : ''}`);
}
