import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** What the application package says about the client. */
export interface Manifest {
  productName?: string;
  version?: string;
  /** "dev" switches the development mode on. */
  enviroment?: string;
  mainPage?: string;
  /** Address of the drive service that hands this client out. */
  service?: string;
  /** The lowest Node.js of its line that runs it, such as "20.19". */
  node?: string;
}

/** The manifest of the package that holds the folder; empty when there is none to read. */
export function readManifest(folder: string): Manifest {
  for (let place = folder; ; place = dirname(place)) {
    const manifest = readIfThere(join(place, 'package.json'));
    if (manifest?.productName) return manifest;
    if (dirname(place) === place) return {};
  }
}

function readIfThere(path: string): Manifest | undefined {
  try {
    return JSON.parse(readFileSync(path, 'utf8')) as Manifest;
  } catch {
    return undefined;
  }
}
