/*
 * Puts a tray icon on the session bus as a StatusNotifierItem with a dbusmenu beside it. It claims
 * a bus name, answers calls on one path for the icon and one for the menu, and registers the name
 * with the desktop's watcher, again whenever the watcher gets a new owner. Closing the connection
 * takes the icon and the menu away together.
 */
import type { EventEmitter } from 'node:events';
import { Message, Variant, type MessageBus } from '@jellybrick/dbus-next';
import { openSessionBus, subscribe } from '@base/sessionBus';
import type { MenuItem } from '../api';
import { TrayMenu } from './trayMenu';

export interface TrayOnBus {
  /** A panel shows the icon now. */
  readonly isShown: boolean;
  menuChanged(): void;
  remove(): void;
}

interface TrayFacts {
  name: string;
  icon: string;
  tooltip: string;
  items: MenuItem[];
  clicked: () => void;
}

/** What a call is answered with: the signature of the values, and the values. */
export type Reply = [signature: string, ...values: unknown[]];

const WATCHER = 'org.kde.StatusNotifierWatcher';
const WATCHER_COMES_OR_GOES = `type='signal',member='NameOwnerChanged',arg0='${WATCHER}'`;
const ICON_PATH = '/StatusNotifierItem';
const MENU_PATH = '/MenuBar';
const MENU_INTERFACE = 'com.canonical.dbusmenu';

/**
 * Offers the icon to the desktop's panel, now and whenever one comes up later or again. Fails where
 * there is no session bus.
 */
export async function showTray(facts: TrayFacts): Promise<TrayOnBus> {
  const connection = openSessionBus();
  const menu = new TrayMenu(facts.items);
  // The process id keeps the names of programs that run at the same time apart.
  const service = `org.kde.StatusNotifierItem-${process.pid}-1`;
  let isShown = false;
  const offer = async (): Promise<void> => {
    // A missing watcher makes the call fail. That is no error here: the icon just isn't shown
    // until a watcher comes up.
    isShown = await register(connection, service).then(
      () => true,
      () => false,
    );
  };
  (connection as EventEmitter).on('message', ({ member, body }: Message) => {
    if (member !== 'NameOwnerChanged' || body[0] !== WATCHER) return;
    isShown = false;
    // The body holds the name, its old owner and its new one. Without a new owner the watcher has
    // gone; with one, it knows nothing of the icon yet and has to be told again.
    if (body[2]) void offer();
  });
  try {
    // Calls can be answered before the name is registered, because a panel may ask for the icon as
    // soon as it hears of it.
    answerCalls(connection, (call) =>
      call.path === MENU_PATH ? answerMenu(menu, call) : answerIcon(facts, call),
    );
    await connection.requestName(service);
    // Listening starts before the first offer, so a watcher that comes up in between isn't missed.
    await subscribe(connection, WATCHER_COMES_OR_GOES);
  } catch (error) {
    // The caller gets no object to close the connection with when this fails, so it is closed
    // here.
    connection.disconnect();
    throw error;
  }
  await offer();
  return {
    // A getter, since the value changes with each offer and a plain property would keep the first
    // one.
    get isShown() {
      return isShown;
    },
    menuChanged: () => {
      // The 0 is the id of the root: the whole layout is to be fetched again.
      const news = [menu.nextRevision(), 0];
      connection.send(Message.newSignal(MENU_PATH, MENU_INTERFACE, 'LayoutUpdated', 'ui', news));
    },
    remove: () => connection.disconnect(),
  };
}

function register(connection: MessageBus, service: string): Promise<unknown> {
  return connection.call(
    new Message({
      destination: WATCHER,
      path: '/StatusNotifierWatcher',
      interface: WATCHER,
      member: 'RegisterStatusNotifierItem',
      signature: 's',
      body: [service],
    }),
  );
}

function answerCalls(connection: MessageBus, answer: (call: Message) => Reply | undefined): void {
  connection.addMethodHandler((call: Message) => {
    // `false` leaves a call unhandled, for the library to deal with.
    if (call.path !== ICON_PATH && call.path !== MENU_PATH) return false;
    const reply = answer(call);
    if (!reply) return false;
    const [signature, ...values] = reply;
    connection.send(Message.newMethodReturn(call, signature, values));
    return true;
  });
}

function answerIcon(facts: TrayFacts, call: Message): Reply | undefined {
  const { name, icon, tooltip } = facts;
  if (call.member === 'Activate' || call.member === 'SecondaryActivate') {
    facts.clicked();
    return [''];
  }
  // The tooltip's fields are icon name, pixmaps, title and text; the program's tooltip goes out as
  // the title.
  return answerProperties(call, {
    Category: new Variant('s', 'ApplicationStatus'),
    Id: new Variant('s', name),
    Title: new Variant('s', name),
    Status: new Variant('s', 'Active'),
    IconName: new Variant('s', icon),
    ItemIsMenu: new Variant('b', false),
    Menu: new Variant('o', MENU_PATH),
    ToolTip: new Variant('(sa(iiay)ss)', [icon, [], tooltip, '']),
  });
}

function answerMenu(menu: TrayMenu, call: Message): Reply | undefined {
  const facts = {
    Version: new Variant('u', 3),
    Status: new Variant('s', 'normal'),
    TextDirection: new Variant('s', 'ltr'),
  };
  // The menu is asked first. What it doesn't know, such as a `Get` for `Version`, is then tried as
  // a property.
  return menu.answer(call.member ?? '', call.body) ?? answerProperties(call, facts);
}

function answerProperties(call: Message, facts: Record<string, Variant>): Reply | undefined {
  if (call.interface !== 'org.freedesktop.DBus.Properties') return undefined;
  if (call.member === 'GetAll') return ['a{sv}', facts];
  // The arguments of `Get` are the interface and the property, so the name is the second one. An
  // unknown name gets no reply from here.
  const fact = facts[String(call.body[1])];
  return call.member === 'Get' && fact ? ['v', fact] : undefined;
}
