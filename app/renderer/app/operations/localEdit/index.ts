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
