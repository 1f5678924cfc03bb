import { open } from 'node:fs/promises';
import startProgram from '7z-wasm';

const ARCHIVE = '/archive';
const NAMES = '/names';
const STANDARD_OUTPUT = 1;

/** Without a password the program would ask for one. */
const NO_PASSWORD = '\u0001';

export interface Archive {
  path: string;
  password?: string;
}

export interface Run {
  command: string[];
  /** Only the entries of these raw names. */
  only?: string[];
  /** The bytes are the program's again once it returns. What it throws ends the run. */
  onOutput: (bytes: Uint8Array) => void;
}

/** The archive wants a password, or another one. */
export class Locked extends Error {}

interface OpenFiles {
  getStream(descriptor: number): { stream_ops: object };
}

/**
 * Runs the archive program, which blocks the thread. Of this machine's files it sees the archive and
 * nothing else, so no entry can lead anywhere: all that it makes comes as output.
 */
export async function runArchiveProgram(archive: Archive, run: Run): Promise<void> {
  const complaints: number[] = [];
  const program = await startProgram({
    stdin: () => null as never,
    stdout: () => {},
    stderr: (byte) => complaints.push(byte),
  });
  const files = program.FS;
  files.mkdir(ARCHIVE);
  files.mount(program.NODEFS, { root: archive.path }, ARCHIVE);
  if (run.only) files.writeFile(NAMES, Buffer.from(run.only.join('\n'), 'latin1'));

  // The `stdout` of its options would take one call for each byte.
  const output = (files as unknown as OpenFiles).getStream(STANDARD_OUTPUT);
  let failure: Error | undefined;
  output.stream_ops = {
    ...output.stream_ops,
    write(_stream: unknown, memory: Int8Array, offset: number, length: number) {
      try {
        run.onOutput(new Uint8Array(memory.buffer, memory.byteOffset + offset, length));
      } catch (error) {
        throw (failure = error as Error);
      }
      return length;
    },
  };

  const options = [
    `-t${await formatOf(archive.path)}`,
    `-p${archive.password || NO_PASSWORD}`,
    ...(run.only ? ['-spd', `-i@${NAMES}`] : []),
  ];
  const status = statusOf(() => program.callMain([...run.command, ...options, ARCHIVE]));
  if (failure) throw failure;
  if (status === 0) return;
  const complaint = Buffer.from(complaints).toString();
  if (status === undefined && (await hidesNames(archive.path))) throw new Locked();
  if (/^ERROR: ([^:]*|\/archive : [^:]*)Wrong password/m.test(complaint)) throw new Locked();
  throw new Error('The archive is damaged, or of an unknown kind');
}

function statusOf(main: () => unknown): unknown {
  try {
    return main();
  } catch {
    // Some of its own failures come as a bare number.
    return undefined;
  } finally {
    process.exitCode = undefined;
  }
}

const START = 32;
const LONGEST_ENCODED_HEADER = 4096;
const ENCODED_HEADER = 0x17;
const AES = Buffer.from('06f10701', 'hex');

/**
 * True for a 7z whose list of names is enciphered. Read with a wrong password, a short list is
 * noise that can end the program before it complains.
 */
async function hidesNames(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { buffer: start, bytesRead } = await file.read(Buffer.alloc(START), 0, START, 0);
    if (bytesRead < START || !start.toString('latin1').startsWith(SEVEN_ZIP)) return false;
    const header = Buffer.alloc(LONGEST_ENCODED_HEADER);
    await file.read(header, 0, header.length, START + Number(start.readBigUInt64LE(12)));
    return header[0] === ENCODED_HEADER && header.includes(AES);
  } finally {
    await file.close();
  }
}

const SEVEN_ZIP = "7z\xbc\xaf'\x1c";

const signatures: [format: string, start: string][] = [
  ['7z', SEVEN_ZIP],
  ['rar', 'Rar!\x1a\x07\x00'],
  ['rar5', 'Rar!\x1a\x07\x01'],
];

/** The program would open dozens of other formats, too. */
async function formatOf(path: string): Promise<string> {
  const file = await open(path);
  const { buffer } = await file.read(Buffer.alloc(8)).finally(() => file.close());
  const head = buffer.toString('latin1');
  return signatures.find(([, start]) => head.startsWith(start))?.[0] ?? 'zip';
}
