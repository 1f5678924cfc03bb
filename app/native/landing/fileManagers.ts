/*
 * Asks the desktop's file managers over the session bus about folders, in two ways. Nautilus gets
 * one question, and its answer, a failure or the end of the wait settles the result. KDE's notices
 * are followed instead, and every folder named in them goes to the callback through `localPath`.
 */
import type { EventEmitter } from 'node:events';
import { Message } from '@jellybrick/dbus-next';
import { localPath } from '@base/localPath';
import { openSessionBus, subscribe } from '@base/sessionBus';

const PATIENCE = 500;
const KDE_NOTICE = 'org.kde.KDirNotify';
const SHOWN = 'org.freedesktop.FileManager1';

/** The folders that the windows of GNOME's file manager show. */
export async function shownByNautilus(): Promise<string[]> {
  // A promise runs its executor at once, so the real function is in place before the bus gets it.
  let giveUp = (): void => {};
  const patience = new Promise<undefined>((resolve) => {
    giveUp = () => resolve(undefined);
    setTimeout(giveUp, PATIENCE);
  });
  const bus = openSessionBus(giveUp);
  const question = new Message({
    destination: 'org.gnome.Nautilus',
    path: '/org/freedesktop/FileManager1',
    interface: 'org.freedesktop.DBus.Properties',
    member: 'Get',
    signature: 'ss',
    body: [SHOWN, 'OpenLocations'],
    flags: 2, // Doesn't start it.
  });
  // A failed call and a wait that ran out both give undefined, which ends as an empty list.
  const answer = await Promise.race([bus.call(question).catch(() => undefined), patience]);
  bus.disconnect();
  const { value = [] } = (answer?.body[0] ?? {}) as { value?: string[] };
  return value.flatMap(localPath);
}

/** KDE's programs tell each other into which folders they have put files. */
export async function followKde(filesAdded: (folder: string) => void): Promise<void> {
  const bus = openSessionBus();
  // Listens before it subscribes, so that no early notice is lost.
  (bus as EventEmitter).on('message', ({ interface: name, member, body }: Message) => {
    if (name === KDE_NOTICE && member === 'FilesAdded')
      localPath(String(body[0])).forEach(filesAdded);
  });
  await subscribe(bus, `type='signal',interface='${KDE_NOTICE}',member='FilesAdded'`);
}
