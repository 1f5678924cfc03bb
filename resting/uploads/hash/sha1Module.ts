/**
 * Writes a WebAssembly module byte by byte, with SHA-1's loop of 80 rounds unrolled. The small
 * helpers each return the bytes of an expression or statement, operands before the opcode as a
 * stack machine wants them, so nesting the calls builds the program. `roundCode` writes one round,
 * `blockCode` joins the rounds between loading and storing the chaining words, and `sha1Module`
 * wraps the result in sections. Conditions on the round number are settled while the bytes are
 * written, so the module itself has no branches.
 */
type Code = number[];

/**
 * Nine pages of 64 KiB hold 589,824 bytes. A fragment of 524,288 bytes would fill eight of them,
 * with no room for the 64 bytes kept before it.
 */
const MEMORY_PAGES = 9;
const ROUND_CONSTANTS = [0x5a827999, 0x6ed9eba1, 0x8f1bbcdc, 0xca62c1d6];
/** The locals: the block's address, the five working words, then the last sixteen message words. */
const ADDRESS = 0;
const WORKING = [1, 2, 3, 4, 5];
/**
 * The sixteen locals form a ring: round 16 writes local 6, which held word 0. That is the oldest
 * word it needs, and it is read before it is overwritten.
 */
const messageWord = (round: number) => 6 + (round % 16);

/**
 * SHA-1's compression as a WebAssembly module, in Base64. Its memory begins with the five chaining
 * words, and `block(address)` moves them on by the 64 bytes at that address.
 */
export function sha1Module(): string {
  const [I32, FUNCTION_TYPE, END] = [0x7f, 0x60, 0x0b];
  const name = (text: string) => sized([...new TextEncoder().encode(text)]);
  // WebAssembly wants these sections in the order of their ids.
  const bytes = [
    ...[0x00, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
    ...section('type', [1, FUNCTION_TYPE, 1, I32, 0]),
    ...section('function', [1, 0]),
    ...section('memory', [1, 0, MEMORY_PAGES]),
    ...section('export', [2, ...name('memory'), 2, 0, ...name('block'), 0, 0]),
    ...section('code', [1, ...sized([1, WORKING.length + 16, I32, ...blockCode(), END])]),
  ];
  return btoa(String.fromCharCode(...bytes));
}

/**
 * The roles are back in their first locals after 80 rounds, as 80 is a multiple of 5. So the same
 * index serves for loading and for storing.
 */
function blockCode(): Code {
  const chained = (index: number) => load(constant(0), index * 4);
  return [
    WORKING.map((local, index) => set(local, chained(index))),
    Array.from({ length: 80 }, (_, round) => roundCode(round)),
    WORKING.map((local, index) => store(index * 4, add(chained(index), get(local)))),
  ].flat(2);
}

/** The working words change their roles from round to round, instead of their places. */
function roundCode(round: number): Code {
  // The 80 keeps the index from going below zero. In round 1, role 0 is `WORKING[79 % 5]`, local
  // 5, where round 0 left its new sum.
  const role = (index: number) => WORKING[(index + 80 - round) % 5]!;
  const [a, b, c, d, e] = [get(role(0)), get(role(1)), get(role(2)), get(role(3)), get(role(4))];
  const stage = Math.floor(round / 20);
  // Picks the bit of c where b has a 1 and that of d where it has a 0, without a negation.
  const choice = xor(d, and(b, xor(c, d)));
  const majority = or(and(b, c), and(d, or(b, c)));
  const mixed = [choice, xor(b, c, d), majority, xor(b, c, d)][stage]!;
  const word = messageWord(round);
  // The order matters: the message word is set before the sum reads it, and b is rotated after the
  // sum has used it.
  return [
    ...set(word, round < 16 ? bigEndian(load(get(ADDRESS), round * 4)) : expanded(round)),
    ...set(role(4), add(e, rotate(a, 5), mixed, get(word), constant(ROUND_CONSTANTS[stage]!))),
    ...set(role(1), rotate(b, 30)),
  ];
}

function expanded(round: number): Code {
  return rotate(xor(...[3, 8, 14, 16].map((back) => get(messageWord(round - back)))), 1);
}

/**
 * WebAssembly loads the lowest byte first, SHA-1 wants the highest first. Bytes 11 22 33 44 load
 * as 0x44332211; the two halves give 0x00220044 and 0x11003300, together 0x11223344.
 */
function bigEndian(word: Code): Code {
  return or(
    and(rotate(word, 8), constant(0x00ff00ff)),
    and(rotate(word, 24), constant(0xff00ff00)),
  );
}

/**
 * Folds from the left, so three operands become x, y, opcode, z, opcode.
 */
const operation =
  (opcode: number) =>
  (...operands: Code[]): Code =>
    operands.reduce((left, right) => [...left, ...right, opcode]);
const add = operation(0x6a);
const and = operation(0x71);
const or = operation(0x72);
const xor = operation(0x73);
const rotate = (word: Code, bits: number) => operation(0x77)(word, constant(bits));
const get = (local: number) => [0x20, local];
const set = (local: number, value: Code) => [...value, 0x21, local];
/**
 * The `| 0` turns constants from 0x80000000 up into the negative numbers that a signed 32-bit
 * literal needs.
 */
const constant = (value: number) => [0x41, ...leb128(value | 0)];
/**
 * The 2 states an alignment of 2 ** 2 bytes. The offset is written as a single byte, which holds
 * for values below 128; the highest used is 60.
 */
const load = (address: Code, offset: number) => [...address, 0x28, 2, offset];
const store = (offset: number, value: Code) => [...constant(0), ...value, 0x36, 2, offset];
const sized = (content: Code) => [...leb128(content.length), ...content];

const sectionIds = { type: 1, function: 3, memory: 5, export: 7, code: 10 };
const section = (kind: keyof typeof sectionIds, content: Code) => [
  sectionIds[kind],
  ...sized(content),
];

/**
 * Signed LEB128, seven bits at a time, lowest first. Bit 0x40 of the last byte is the sign, so 100
 * becomes 0xe4 0x00. Lengths go through here too: read as unsigned, those two bytes still give
 * 100.
 */
function leb128(value: number): Code {
  const low = value & 0x7f;
  return value >= -64 && value < 64 ? [low] : [low | 0x80, ...leb128(value >> 7)];
}
