/*
 * Builds archives as buffers in two ways. A tree can be laid out in a temporary folder and packed
 * there by an installed program, or the bytes of a zip or rar are put together by hand, field by
 * field, which needs no program. The handmade ones lean on two helpers that turn numbers into
 * fields of two or four bytes.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { crc32, deflateRawSync } from 'node:zlib';

/** By path; one that ends in "/" is a folder. */
export type Tree = Record<string, string | Buffer | { link: string }>;

/** The tree as the system's `zip` or `7z` packs it. */
export function packed(program: 'zip' | '7z', tree: Tree, ...options: string[]): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'packed-'));
  try {
    for (const [name, content] of Object.entries(tree)) {
      const path = join(folder, 'tree', name);
      // A folder is made itself, while a file or link only gets its parents: "a/b/" makes a and b,
      // "a/b.txt" makes a. So a tree need not name the folders in between.
      mkdirSync(name.endsWith('/') ? path : dirname(path), { recursive: true });
      if (typeof content === 'object' && 'link' in content) symlinkSync(content.link, path);
      else if (!name.endsWith('/')) writeFileSync(path, content);
    }
    const archive = join(folder, `archive.${program}`);
    // Both sets of options keep a symbolic link as a link instead of packing what it points to.
    const command = program === 'zip' ? ['-r', '-y'] : ['a', '-snl'];
    const env = { ...process.env, LC_ALL: 'C.UTF-8' };
    execFileSync(program, [...command, ...options, archive, '.'], {
      cwd: join(folder, 'tree'),
      env,
    });
    return readFileSync(archive);
  } finally {
    rmSync(folder, { recursive: true });
  }
}

export interface ZipEntry {
  name: string | Buffer;
  content: string | Buffer;
  /** What the listing says, true or not. */
  size?: number;
  /** So many more entries share its bytes. */
  twins?: number;
}

/** A zip as Windows writes it, with whatever names and sizes it is told. */
export function forgedZip(entries: ZipEntry[]): Buffer {
  const contents: Buffer[] = [];
  const listing: Buffer[] = [];
  let offset = 0;
  for (const entry of entries) {
    const [name, content] = [Buffer.from(entry.name), Buffer.from(entry.content)];
    const data = deflateRawSync(content);
    // The CRC and the packed length are true; only the unpacked length can differ. An entry with
    // `size: 5` and 1,000 bytes of content is listed with 5.
    const sizes = long(crc32(content), data.length, entry.size ?? content.length);
    // The local header and the listing both carry these fields, so a forged size stands in both.
    const common = Buffer.concat([short(20, 0, 8, 0, 33), sizes, short(name.length, 0)]);
    const listed = Buffer.concat([
      long(0x02014b50),
      short(20),
      common,
      short(0, 0, 0),
      long(0, offset),
      name,
    ]);
    // The twins are the same record again, with the same offset: `twins: 2` lists three files over
    // one stretch of data.
    listing.push(...new Array<Buffer>(1 + (entry.twins ?? 0)).fill(listed));
    contents.push(Buffer.concat([long(0x04034b50), common, name, data]));
    offset += contents.at(-1)!.length;
  }
  const list = Buffer.concat(listing);
  const counts = short(0, 0, listing.length, listing.length);
  return Buffer.concat([
    ...contents,
    list,
    long(0x06054b50),
    counts,
    long(list.length, offset),
    short(0),
  ]);
}

/** A rar of the fifth format that stores small entries as they are. */
export function storedRar(tree: Tree): Buffer {
  // Wraps fields as a block: checksum, length, fields. The length takes a single byte, and this
  // format uses its top bit to announce another one, so a head must stay below 128 bytes.
  const block = (...fields: (number[] | Buffer)[]) => {
    const head = Buffer.concat(fields.map((field) => Buffer.from(field)));
    const sized = Buffer.concat([Buffer.from([head.length]), head]);
    return Buffer.concat([long(crc32(sized)), sized]);
  };
  const counted = (bytes: Buffer) => Buffer.concat([Buffer.from([bytes.length]), bytes]);
  const entries = Object.entries(tree).flatMap(([path, content]) => {
    const name = counted(Buffer.from(path.replace(/\/$/, '')));
    if (path.endsWith('/')) return [block([2, 0, 1, 0, 0x10, 0, 0], name)];
    if (typeof content === 'object' && 'link' in content) {
      const target = Buffer.from(content.link);
      const link = counted(Buffer.concat([Buffer.from([5, 1, 0]), counted(target)]));
      return [block([2, 1, link.length, 0, target.length, 0x20, 0, 0], name, link)];
    }
    const data = Buffer.from(content);
    return [
      block([2, 2, data.length, 4, data.length, 0x20], long(crc32(data)), [0, 0], name),
      data,
    ];
  });
  return Buffer.concat([
    Buffer.from('Rar!\x1a\x07\x01\x00'),
    block([1, 0, 0]),
    ...entries,
    block([5, 0, 0]),
  ]);
}

/**
 * Uses the machine's own byte order, which has to be little-endian, as zip wants it. Larger
 * numbers lose their upper bits: 65,537 becomes 1.
 */
function short(...numbers: number[]): Buffer {
  return Buffer.from(Uint16Array.from(numbers).buffer);
}

function long(...numbers: number[]): Buffer {
  return Buffer.from(Uint32Array.from(numbers).buffer);
}
