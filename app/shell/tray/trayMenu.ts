/*
 * Answers a panel's questions about the tray menu in the terms of the dbusmenu protocol. The items
 * are numbered once, at construction, and panels then ask for layouts and report clicks by these
 * numbers. Labels and states are read from the items anew for each answer, while numbers and
 * nesting stay as they were at construction.
 */
import { Variant } from '@jellybrick/dbus-next';
import type { MenuItem } from '../api';
import type { Reply } from './trayOnBus';

type Properties = Record<string, Variant>;
type Layout = [id: number, properties: Properties, children: Variant[]];

interface Entry {
  id: number;
  /** Nothing for the root. */
  item?: MenuItem;
  children: Entry[];
}

/** The menu as panels ask for it. The root is entry 0, the items follow in reading order. */
export class TrayMenu {
  /**
   * The index of an entry is its id, which is why an id can be looked up directly.
   */
  private readonly entries: Entry[] = [];
  private revision = 1;

  constructor(items: MenuItem[]) {
    this.number(items);
  }

  /**
   * Counts up before it answers, so the first change is revision 2, and `GetLayout` reports the
   * same number from then on.
   */
  nextRevision(): number {
    return ++this.revision;
  }

  answer(member: string, args: unknown[]): Reply | undefined {
    switch (member) {
      case 'GetLayout': {
        const entry = this.entries[Number(args[0])];
        // An id without an entry gets no layout, and the caller sees the call as unanswered.
        return entry && ['u(ia{sv}av)', this.revision, this.layout(entry)];
      }
      case 'GetGroupProperties':
        return ['a(ia{sv})', this.properties(args[0] as number[])];
      case 'AboutToShow':
        return ['b', false];
      case 'AboutToShowGroup':
        return ['aiai', [], []];
      case 'Event':
        this.take(args);
        return [''];
      case 'EventGroup':
        for (const event of args[0] as unknown[][]) this.take(event);
        return ['ai', []];
    }
    return undefined;
  }

  /** By its place: one separator may stand in several. */
  private number(children: MenuItem[], item?: MenuItem): Entry {
    // The entry takes its number and its place before its children do. With A holding B, and C
    // after A, the ids are A 1, B 2 and C 3.
    const entry: Entry = { id: this.entries.length, item, children: [] };
    this.entries.push(entry);
    entry.children = children.map((child) => this.number(child.submenu ?? [], child));
    return entry;
  }

  private take([id, kind]: unknown[]): void {
    const item = this.entries[Number(id)]?.item;
    // An item counts as enabled unless it says `false`. The root and unknown ids have no item, so
    // a click on them does nothing.
    if (kind === 'clicked' && item?.enabled !== false) item?.click?.();
  }

  private layout({ id, item, children }: Entry): Layout {
    return [
      id,
      item ? propertiesOf(item) : { 'children-display': new Variant('s', 'submenu') },
      children.map((child) => new Variant('(ia{sv}av)', this.layout(child))),
    ];
  }

  private properties(ids: number[]): [number, Properties][] {
    // An empty list asks for all entries. The root and unknown ids have no item and drop out of
    // the answer.
    const wanted = ids.length > 0 ? ids : this.entries.map(({ id }) => id);
    return wanted.flatMap((id): [number, Properties][] => {
      const item = this.entries[id]?.item;
      return item ? [[id, propertiesOf(item)]] : [];
    });
  }
}

function propertiesOf(item: MenuItem): Properties {
  if (item.type === 'separator') return { type: new Variant('s', 'separator') };
  // Panels read a single underscore as the mark of an access key, so each is doubled: "my_file"
  // goes out as "my__file".
  const properties: Properties = {
    label: new Variant('s', (item.label ?? '').replaceAll('_', '__')),
    enabled: new Variant('b', item.enabled !== false),
    visible: new Variant('b', item.visible !== false),
  };
  if (item.submenu) properties['children-display'] = new Variant('s', 'submenu');
  if (item.type === 'checkbox') {
    properties['toggle-type'] = new Variant('s', 'checkmark');
    properties['toggle-state'] = new Variant('i', item.checked ? 1 : 0);
  }
  return properties;
}
