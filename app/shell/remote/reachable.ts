const live = new WeakSet<object>();

/** Marks a plain record as one that pages share with the main process instead of copying it. */
export function shareLive<Value extends object>(value: Value): Value {
  live.add(value);
  return value;
}

const opened = new WeakMap<object, Set<string>>();

/** Lets pages use members of a class, given by its prototype, although their names would keep them out. */
export function shareMembers(prototype: object, ...names: string[]): void {
  opened.set(prototype, new Set([...(opened.get(prototype) ?? []), ...names]));
}

/** Records and lists are copied; whatever has a class of its own stays where it is. */
export function isCopied(value: object): boolean {
  if (live.has(value)) return false;
  if (Array.isArray(value)) return true;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || isRootPrototype(prototype as object);
}

/** Whether a page may name this member at all. */
export function isPublicName(name: unknown): name is string {
  return (
    typeof name === 'string' &&
    name !== '' &&
    !name.startsWith('_') &&
    !name.endsWith('_') &&
    name !== 'constructor' &&
    !(name in Object.prototype)
  );
}

/** Whether the object, or a class of it, has this member for pages. */
export function hasMember(value: object, name: string): boolean {
  return owners(value).some((owner) => isOpen(owner, name) && Object.hasOwn(owner, name));
}

/** The names of all methods that a page may call, without running any getter. */
export function methodNames(value: object): string[] {
  const names = new Set<string>();
  for (const owner of owners(value)) {
    for (const [name, descriptor] of Object.entries(Object.getOwnPropertyDescriptors(owner))) {
      if (typeof descriptor.value === 'function' && isOpen(owner, name)) names.add(name);
    }
  }
  return [...names].sort();
}

function isOpen(owner: object, name: string): boolean {
  return isPublicName(name) || opened.get(owner)?.has(name) === true;
}

/** The object and its prototypes, without those that every object and function has. */
function owners(value: object): object[] {
  const found: object[] = [];
  for (
    let owner: object | null = value;
    owner && !isRootPrototype(owner);
    owner = Object.getPrototypeOf(owner) as object | null
  ) {
    found.push(owner);
  }
  return found;
}

function isRootPrototype(value: object): boolean {
  return (
    Object.getPrototypeOf(value) === null &&
    Object.hasOwn(value, 'isPrototypeOf') &&
    Object.hasOwn(value, 'hasOwnProperty')
  );
}
