/**
 * Reads an expression over the given objects: names, `.member`, `[index]`, texts, numbers, and calls
 * of functions that the objects hold. It is no script: nothing else of the page can be reached.
 * Throws when the text is no such expression.
 */
export function readExpression(text: string, objects: Record<string, unknown>): unknown {
  const tokens = text.match(/"[^"]*"|'[^']*'|-?\d+(?:\.\d+)?|[\w$]+|\S/g) ?? [];
  let position = 0;

  const take = (expected?: string): string => {
    const token = tokens[position];
    if (token === undefined || (expected !== undefined && token !== expected)) {
      throw new SyntaxError(`expected ${expected ?? 'a value'}, found ${token ?? 'the end'}`);
    }
    position += 1;
    return token;
  };

  const readValue = (): unknown => {
    let owner: unknown;
    let value = readStart(take(), objects);
    for (;;) {
      const sign = tokens[position];
      if (sign === '.' || sign === '[') {
        take();
        const name = sign === '.' ? take() : String(readValue());
        if (sign === '[') take(']');
        owner = value;
        value = ownMember(value, name);
      } else if (sign === '(') {
        value = call(value, owner, readArguments());
      } else {
        return value;
      }
    }
  };

  const readArguments = (): unknown[] => {
    const args: unknown[] = [];
    take('(');
    while (tokens[position] !== ')') {
      if (args.length > 0) take(',');
      args.push(readValue());
    }
    take(')');
    return args;
  };

  const value = readValue();
  if (position < tokens.length) throw new SyntaxError(`unexpected ${tokens[position]}`);
  return value;
}

const literals: Record<string, unknown> = { true: true, false: false, null: null };

function readStart(token: string, objects: Record<string, unknown>): unknown {
  if (/^["']/.test(token)) return token.slice(1, -1);
  if (/^-?\d/.test(token)) return Number(token);
  return Object.hasOwn(literals, token) ? literals[token] : ownMember(objects, token);
}

/** Own members only: what objects inherit leads to everything. */
function ownMember(value: unknown, name: string): unknown {
  if (value == null) throw new TypeError(`nothing holds ${name}`);
  if (!Object.hasOwn(value, name)) return undefined;
  return (value as Record<string, unknown>)[name];
}

function call(value: unknown, owner: unknown, args: unknown[]): unknown {
  if (typeof value !== 'function') throw new TypeError('not a function');
  return value.apply(owner, args);
}
