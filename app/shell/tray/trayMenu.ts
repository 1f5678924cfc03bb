import { Variant } from '@jellybrick/dbus-next';
import type { MenuItem } from '../api';
import { flatten } from '../menus';
import type { Reply } from './trayOnBus';

type Properties = Record<string, Variant>;
type Layout = [id: number, properties: Properties, children: Variant[]];

/** The menu as panels ask for it. The root is entry 0, the items follow in reading order. */
export class TrayMenu {
  private readonly numbered: MenuItem[];
  private revision = 1;

  constructor(private readonly items: MenuItem[]) {
    this.numbered = flatten(items);
  }

  nextRevision(): number {
    return ++this.revision;
  }

  answer(member: string, args: unknown[]): Reply | undefined {
    switch (member) {
      case 'GetLayout':
        return ['u(ia{sv}av)', this.revision, this.layout(Number(args[0]))];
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

  private take([id, kind]: unknown[]): void {
    const item = this.numbered[Number(id) - 1];
    if (kind === 'clicked' && item?.enabled !== false) item?.click?.();
  }

  private layout(id: number): Layout {
    const item = this.numbered[id - 1];
    const children = item ? (item.submenu ?? []) : this.items;
    return [
      id,
      item ? propertiesOf(item) : { 'children-display': new Variant('s', 'submenu') },
      children.map(
        (child) => new Variant('(ia{sv}av)', this.layout(this.numbered.indexOf(child) + 1)),
      ),
    ];
  }

  private properties(ids: number[]): [number, Properties][] {
    const wanted = ids.length > 0 ? ids : this.numbered.map((_item, index) => index + 1);
    return wanted.flatMap((id): [number, Properties][] => {
      const item = this.numbered[id - 1];
      return item ? [[id, propertiesOf(item)]] : [];
    });
  }
}

function propertiesOf(item: MenuItem): Properties {
  if (item.type === 'separator') return { type: new Variant('s', 'separator') };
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
