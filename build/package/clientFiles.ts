import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';

/** What only compilers and debuggers need. */
const leftOut =
  /\.(map|ts|mts|cts|c|cc|cpp|h|hpp|o|a|stamp|lzz|gypi?)$|[\\/](obj|obj\.target|\.deps)$/;

/** Everything that the client built into `out` runs on: path in the archive → file on disk. */
export function clientFiles(root: string, out = join(root, 'out')): Map<string, string> {
  const built = filesBelow(out);
  const programs = built.filter((file) => !file.startsWith(join(out, 'renderer') + sep));
  const packages = new Set<string>();
  for (const name of importedPackages(programs, root)) addPackage(name, root, packages);
  const nameIn = (folder: string, file: string) => relative(folder, file).split(sep).join('/');
  return new Map([
    ...built.map((file) => [`out/${nameIn(out, file)}`, file] as const),
    ...[...packages]
      .sort()
      .flatMap(filesBelow)
      .map((file) => [nameIn(root, file), file] as const),
  ]);
}

/** Pages have their packages built in; programs load theirs when they run. */
function importedPackages(programs: string[], root: string): string[] {
  const { dependencies } = readPackage(root);
  const texts = programs
    .filter((file) => file.endsWith('.js'))
    .map((file) => readFileSync(file, 'utf8'));
  return Object.keys(dependencies ?? {}).filter((name) => {
    const use = new RegExp(`(from|import|import\\(|require[\\w$]*\\()\\s*["']${name}["'/]`);
    return texts.some((text) => use.test(text));
  });
}

/** Finds a package as Node.js does, and with it all that it needs itself. */
function addPackage(name: string, from: string, found: Set<string>): void {
  for (let place = from; ; place = dirname(place)) {
    const folder = join(place, 'node_modules', name);
    if (existsSync(join(folder, 'package.json'))) {
      if (found.has(folder)) return;
      found.add(folder);
      const { dependencies, optionalDependencies } = readPackage(folder);
      for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) {
        addPackage(needed, folder, found);
      }
      return;
    }
    // Optional packages of other systems aren't there.
    if (dirname(place) === place) return;
  }
}

function filesBelow(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.name === 'node_modules' || leftOut.test(path)) return [];
    if (entry.isDirectory()) return filesBelow(path);
    return entry.isFile() ? [path] : [];
  });
}

interface PackageFile {
  dependencies?: Record<string, string>;
  optionalDependencies?: Record<string, string>;
}

function readPackage(folder: string): PackageFile {
  return JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as PackageFile;
}
