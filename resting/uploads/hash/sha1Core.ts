/* A worker runs the source text of these functions, so each uses nothing from outside itself. */

/** SHA-1's five chaining words, and what moves them on by whole blocks of 64 bytes. */
export interface Compressor {
  state: Int32Array;
  compress(blocks: Uint8Array): void;
}

export interface Sha1Core {
  reset(): void;
  /** Whole blocks only. */
  append(blocks: Uint8Array): void;
  /** The chaining words as they are, each with its lowest byte first. */
  getTempHash(): string;
  /** Takes the last bytes, and gives the digest. */
  finish(rest: Uint8Array): string;
}

export function sha1Core(compressor: Compressor): Sha1Core {
  let length = 0;
  const text = (shifts: number[]) =>
    [...compressor.state]
      .flatMap((word) => shifts.map((shift) => ((word >>> shift) & 0xff).toString(16)))
      .map((digits) => digits.padStart(2, '0'))
      .join('');
  return {
    reset() {
      compressor.state.set([0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0]);
      length = 0;
    },
    append(blocks) {
      compressor.compress(blocks);
      length += blocks.length;
    },
    getTempHash: () => text([0, 8, 16, 24]),
    finish(rest) {
      const padded = new Uint8Array(Math.ceil((rest.length + 9) / 64) * 64);
      padded.set(rest);
      padded[rest.length] = 0x80;
      new DataView(padded.buffer).setBigUint64(
        padded.length - 8,
        BigInt(length + rest.length) * 8n,
      );
      compressor.compress(padded);
      return text([24, 16, 8, 0]);
    },
  };
}

export function scriptCompressor(): Compressor {
  const state = new Int32Array(5);
  const words = new Int32Array(80);
  const rotate = (word: number, bits: number) => (word << bits) | (word >>> (32 - bits));
  const mix = (round: number, b: number, c: number, d: number) => {
    if (round < 20) return ((b & c) | (~b & d)) + 0x5a827999;
    if (round < 40) return (b ^ c ^ d) + 0x6ed9eba1;
    if (round < 60) return ((b & c) | (b & d) | (c & d)) - 0x70e44324;
    return (b ^ c ^ d) - 0x359d3e2a;
  };
  function compressBlock(view: DataView, at: number): void {
    let [a, b, c, d, e] = [state[0]!, state[1]!, state[2]!, state[3]!, state[4]!];
    for (let round = 0; round < 80; round++) {
      words[round] =
        round < 16
          ? view.getInt32(at + round * 4)
          : rotate(
              words[round - 3]! ^ words[round - 8]! ^ words[round - 14]! ^ words[round - 16]!,
              1,
            );
      const next = (rotate(a, 5) + mix(round, b, c, d) + e + words[round]!) | 0;
      e = d;
      d = c;
      c = rotate(b, 30);
      b = a;
      a = next;
    }
    [a, b, c, d, e].forEach((word, index) => (state[index]! += word));
  }
  return {
    state,
    compress(blocks) {
      const view = new DataView(blocks.buffer, blocks.byteOffset, blocks.length);
      for (let at = 0; at < blocks.length; at += 64) compressBlock(view, at);
    },
  };
}

/** Runs the module of `sha1Module`, given as Base64. It takes one fragment at a time. */
export function compiledCompressor(encoded: string): Compressor {
  const BLOCKS_AT = 64;
  const module = new WebAssembly.Module(
    Uint8Array.from(atob(encoded), (sign) => sign.charCodeAt(0)),
  );
  const { memory, block } = new WebAssembly.Instance(module).exports as {
    memory: WebAssembly.Memory;
    block: (address: number) => void;
  };
  return {
    state: new Int32Array(memory.buffer, 0, 5),
    compress(blocks) {
      new Uint8Array(memory.buffer).set(blocks, BLOCKS_AT);
      for (let at = 0; at < blocks.length; at += 64) block(BLOCKS_AT + at);
    },
  };
}
