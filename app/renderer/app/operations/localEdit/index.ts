/**
 * Documents that are edited on this computer. Each copy has a folder of its own below `localEdit`, and is looked
 * at every three seconds: so it is the same how an editor saves. Each save is copied and goes up by `uploadBack`,
 * in the place of the cloud's file, wherever that lies by now; where it has gone into the safebox or come out of
 * it, at the second try (`spaceAfter`). If the file has changed elsewhere the save becomes a second one, and the
 * copy is that one's from then on. What can't stay in its folder, because that is deleted or closed to the user,
 * comes to the top of their drive or safebox (`findRefuge`).
 *
 * Programs offer that folder for what the user saves under another name. Such a document becomes an edited copy
 * itself (`savedBeside.ts`), and comes into the cloud beside the one that was opened.
 *
 * `editedCopies` remembers which state of a copy the cloud has: the next start uploads what the last one had
 * no time for. Old copies go at a quit when they take much room, but only what the cloud has.
 */
import type { FileNode } from '@shared/model/fileNode';
import { callerSpace, firstOf, type Nodes, type OperatorOptions } from '../operatorOptions';
import type { DownloadCallbacks } from './localEditDownload';
import { LocalEditSession } from './localEditSession';
import { savesResumed } from './resumeSaves';

export { resumeSaves } from './resumeSaves';

/** The edits whose file is on its way to this computer, by its id. */
const sessions = new Map<string, LocalEditSession>();

/** Opens a document with its program on this computer. Each save goes up in the place of the cloud's. */
export function onlineEdit(nodes: Nodes, options: OperatorOptions): void {
  const node = firstOf(nodes);
  if (!node || sessions.has(node.getId())) return;
  const id = node.getId();
  const session = new LocalEditSession(node, callerSpace(options, node));
  sessions.set(id, session);
  const forget = () => {
    if (sessions.get(id) === session) sessions.delete(id);
  };
  const callbacks: DownloadCallbacks = {
    process: (processed) => options.progressCb?.(processed),
    fail(error) {
      forget();
      options.failCb?.(error);
    },
    complete() {
      options.completeCb?.();
      forget();
    },
  };
  void savesResumed.then(() => session.startOpen(callbacks));
}

/** Ends an edit whose file is still on its way. */
export function cancelOnlineEdit(node: FileNode): void {
  sessions.get(node.getId())?.cancelOpen();
  sessions.delete(node.getId());
}
