import descriptors from '@protocol/generated/protocol.json' with { type: 'json' };

// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type PlainRecord = Record<string, any>;

/**
 * A record of the engine: its fields are read by their names, and `toJsObject` gives a plain copy.
 * A record from the local database is its JSON text until somebody looks at it.
 */
export class NativeRecord {
  private fields_: PlainRecord | undefined;

  constructor(private readonly source_: PlainRecord | string = {}) {
    if (typeof source_ !== 'string') this.fields_ = source_;
  }

  toJsObject(): PlainRecord {
    return typeof this.source_ === 'string' ? JSON.parse(this.source_) : { ...this.source_ };
  }

  toJsonText(): string {
    return typeof this.source_ === 'string' ? this.source_ : JSON.stringify(this.source_);
  }

  /** The record's own fields, not to be changed. */
  get fields(): PlainRecord {
    return (this.fields_ ??= this.toJsObject());
  }
}

export type NativeRecordClass = new (source?: PlainRecord | string) => NativeRecord;

const descriptions = descriptors.nested.zyvo.nested as Record<string, { fields?: object }>;

/** The request and item classes, by the names of the service's messages; made when first used. */
export const messages = new Proxy<Record<string, NativeRecordClass>>(
  {},
  {
    get(made, name: string) {
      const fields = descriptions[name]?.fields;
      return fields && (made[name] ??= recordClass(name, Object.keys(fields)));
    },
  },
);

export const DirItem = messages.DirItem;
export const FileItem = messages.FileItem;

export function wrap(
  Class: NativeRecordClass,
  items: readonly (PlainRecord | string)[] = [],
): NativeRecord[] {
  return items.map((item) => new Class(item));
}

function recordClass(name: string, fields: string[]): NativeRecordClass {
  const Class = class extends NativeRecord {};
  Object.defineProperty(Class, 'name', { value: name });
  for (const field of fields) {
    Object.defineProperty(Class.prototype, field, {
      get(this: NativeRecord) {
        return this.fields[field];
      },
    });
  }
  return Class;
}
