/*
 * Turns the protobuf sources into descriptors of all messages, a smaller set for the start, and
 * the text of a TypeScript module. All sources are parsed into one root; once its references are
 * resolved, the start-up messages and the generated types are derived from it. Commands are
 * recognised as the extension fields of `ReqMsgBody`, whose ids and options give their numbers and
 * natures. The results are only returned; writing them is left to the caller.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import protobuf from 'protobufjs';
import { isDigitField } from './digitFields';

/**
 * The slash at the end must stay, as file names are appended to this directly.
 */
const sourceFolder = fileURLToPath(new URL('./messages/', import.meta.url));

export interface CompiledProtocol {
  /** Descriptors of every message (`protocol.json`). */
  main: protobuf.INamespace;
  /** Descriptors of the envelope and the start-up commands (`protocolPreload.json`). */
  preload: protobuf.INamespace;
  /** TypeScript types of all messages and the numbers of all commands. */
  types: string;
}

/** Compiles the `.proto` files of this folder. */
export function compileProtocol(): CompiledProtocol {
  const root = new protobuf.Root();
  // Sorted, so the result does not depend on the order in which the file system lists the files.
  for (const file of readdirSync(sourceFolder).sort()) {
    // Without `keepCase` the parser would turn a name such as `team_uin` into `teamUin`, and the
    // fields would no longer match the snake case used elsewhere.
    protobuf.parse(readFileSync(sourceFolder + file, 'utf8'), root, { keepCase: true });
  }
  const main = root.toJSON();
  // Sets `resolvedType` on the fields, which both functions called below rely on.
  root.resolveAll();
  const messages = root.lookup('zyvo') as protobuf.Namespace;
  return { main, preload: startUpPart(main, messages), types: typesOf(messages) };
}

function startUpPart(main: protobuf.INamespace, messages: protobuf.Namespace): protobuf.INamespace {
  const wanted = new Set<string>();
  const want = (name: string) => {
    // Ends the walk where messages refer to themselves or to each other.
    if (wanted.has(name)) return;
    wanted.add(name);
    for (const field of messages.lookupType(name).fieldsArray) {
      // Extension fields carry a full name with a leading dot. Following those of a request body
      // would pull in every command.
      const isExtension = field.name.startsWith('.');
      if (!isExtension && field.resolvedType instanceof protobuf.Type)
        want(field.resolvedType.name);
    }
  };
  want('MsgBody');
  want('MsgHead');
  for (const { name } of commandsOf(messages).filter(({ nature }) => nature.at_start)) {
    for (const direction of ['Req', 'Rsp']) {
      want(`${name}Msg${direction}`);
      // The `_body` entry is the extension itself, not a message, so it is added by name instead
      // of being looked up as a type.
      wanted.add(`${name}Msg${direction}_body`);
    }
  }
  const everything = (main.nested!.zyvo as protobuf.INamespace).nested!;
  const nested = Object.fromEntries(
    Object.entries(everything).filter(([name]) => wanted.has(name)),
  );
  // Copies the outer levels with the smaller set in place, so `main` stays whole.
  return { ...main, nested: { zyvo: { ...main.nested!.zyvo, nested } } };
}

function typesOf(messages: protobuf.Namespace): string {
  const types = messages.nestedArray.filter((entry) => entry instanceof protobuf.Type);
  // Compares by character codes, not by a locale, which keeps the order the same on every machine.
  const byName = (left: { name: string }, right: { name: string }) =>
    left.name < right.name ? -1 : 1;
  const commands = commandsOf(messages).sort((left, right) => left.id - right.id);
  return [
    '// Made from the .proto files by `npm run protocol`.',
    "import type { CommandNature } from '../natures';",
    '',
    '/** The number of every command by its name. */',
    'export const commandNumbers = {',
    ...commands.map(({ name, id }) => `  ${name}: ${id},`),
    '} as const;',
    '',
    '/** What every command does. */',
    'export const commandNatures = {',
    ...commands.map(({ name, nature }) => `  ${name}: ${JSON.stringify(nature)},`),
    '} as const satisfies Record<keyof typeof commandNumbers, CommandNature>;',
    '',
    '/** Request and answer of every command. */',
    'export interface CommandMessages {',
    ...commands.map(({ name }) => `  ${name}: { request: ${name}MsgReq; answer: ${name}MsgRsp };`),
    '}',
    ...types.sort(byName).flatMap(interfaceOf),
    '',
  ].join('\n');
}

/**
 * The name comes from the request's type: `NoteAddMsgReq` without its last six characters is
 * `NoteAdd`.
 */
function commandsOf(messages: protobuf.Namespace) {
  return messages
    .lookupType('ReqMsgBody')
    .fieldsArray.filter((field) => field.name.startsWith('.'))
    .map((field) => ({
      name: field.resolvedType!.name.slice(0, -'MsgReq'.length),
      id: field.id,
      nature: natureOf(field),
    }));
}

/** The options in parentheses, such as `(does) = reads`. The compiler checks them by `CommandNature`. */
function natureOf({ options = {} }: protobuf.Field): Record<string, unknown> {
  // Custom options keep their parentheses as part of the name, so `(at_start)` becomes `at_start`;
  // built-in ones such as `packed` are dropped.
  const own = Object.entries(options).filter(([name]) => name.startsWith('('));
  return Object.fromEntries(own.map(([name, value]) => [name.slice(1, -1), value]));
}

function interfaceOf(type: protobuf.Type): string[] {
  const fields = type.fieldsArray
    .filter((field) => !field.name.startsWith('.'))
    .map((field) => `  ${field.name}${field.required ? '' : '?'}: ${typeOf(field)};`);
  // A message open to extensions accepts further fields by their full names, which is how the
  // envelope carries requests and answers.
  if (type.extensions?.length) fields.push('  [extension: `.zyvo.${string}`]: object | undefined;');
  if (fields.length === 0) return ['', `export type ${type.name} = Record<never, never>;`];
  return ['', `export interface ${type.name} {`, ...fields, '}'];
}

function typeOf(field: protobuf.Field): string {
  const plain = plainTypeOf(field);
  return field.repeated ? `${plain}[]` : plain;
}

function plainTypeOf(field: protobuf.Field): string {
  if (field.resolvedType instanceof protobuf.Type) return field.resolvedType.name;
  if (field.type === 'string' || field.type === 'bytes') return 'string';
  // Has to come before the fallback to `number`, which would lose digits beyond 2^53. Enums do
  // reach that fallback, as their resolved type is not a message.
  if (isDigitField(field)) return 'string';
  if (field.type === 'bool') return 'boolean';
  return 'number';
}
