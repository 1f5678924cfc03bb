import protobuf from 'protobufjs';

/** Whether the field holds 64-bit ids of which every digit counts: they are texts on both sides. */
export function isDigitField({ options }: protobuf.Field): boolean {
  return options?.jstype === 'JS_STRING';
}

/** Lets the types below the root write and read such fields; protobufjs leaves the option aside. */
export function keepDigits(root: protobuf.NamespaceBase): void {
  for (const entry of root.nestedArray) {
    if (entry instanceof protobuf.Type) keepDigitsOf(entry);
    if (entry instanceof protobuf.Namespace) keepDigits(entry);
  }
}

function keepDigitsOf(type: protobuf.Type): void {
  const names = type.fieldsArray.filter(isDigitField).map(({ name }) => name);
  if (names.length === 0) return;
  type.setup();
  const { verify, toObject } = type;
  type.verify = (record) => {
    const wrong = names.find((name) => !holdsDigits(record[name]));
    const others = Object.entries(record).filter(([name]) => !names.includes(name));
    return wrong ? `${wrong}: digits expected` : verify.call(type, Object.fromEntries(others));
  };
  type.toObject = (message, options) => {
    const record = toObject.call(type, message, options);
    const digits = toObject.call(type, message, { ...options, longs: String });
    for (const name of names) if (name in digits) record[name] = digits[name];
    return record;
  };
}

function holdsDigits(value: unknown): boolean {
  if (Array.isArray(value)) return value.every((each) => each !== undefined && holdsDigits(each));
  return value === undefined || (typeof value === 'string' && /^\d{1,20}$/.test(value));
}
