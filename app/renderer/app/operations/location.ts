/*
 * Leads the user from an item to the folder that holds it. The item's space is asked for the path
 * to that folder, then the space's view is shown and gets the path together with the id of the
 * file to mark. Items of a group skip the request and go to the view of shared folders, at once or
 * as a deferred action. The leading starts before the request and is checked after it, so a late
 * answer doesn't pull back a user who has moved on.
 */
import type { SdkError } from '@bridge';
import { startLeading } from '@core/place';
import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import { groupOf } from '@shared/model/shareDirNode';
import { spaceOf } from '@shared/spaces';
import { tellFailure } from '@shared/ui';
import { firstOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { saysGone } from './refreshView';
import { showView } from './showView';

const logger = namespace('operator');

/** Opens the folder that holds a file, and marks the file there, or a folder itself, in the view of its space. */
export async function location(nodes: Nodes, options: OperatorOptions): Promise<void> {
  const node = firstOf(nodes);
  if (!node) return;
  const mayLead = startLeading(options, node.getName() || (options.name ?? ''));
  node.setSelected(false);
  const category = options.searchSafebox ? 'safebox' : options.category;
  if (category === 'sharedir' || groupOf(node)) return locateInGroup(node);
  const space = spaceOf(category, node);
  // A folder is opened itself, a file by its parent: file `f` in folder `d` asks for the path of
  // `d` and passes `f` on to be marked.
  const dirKey = node.isDir() ? node.getId() : node.getPdirKey();
  try {
    const path = (await space.path?.(dirKey)) ?? [];
    if (!mayLead()) return;
    const file = node.isDir() ? options.file : node.getId();
    showView(space.home, () => store.view(space.home.alias).dispatch('locate', { path, file }));
  } catch (error) {
    const { ret, msg } = error as SdkError;
    logger.error(`location fail ret: ${ret} msg: ${msg}`);
    tellFailure(error);
    if (saysGone(error)) store.view(options.mod).dispatch('catchUp');
  }
}

/** Its view needs the groups before any folder in them. */
function locateInGroup(node: FileNode): void {
  const { navGroups } = store.state.nav;
  const entry = navGroups.flat().find(({ alias }) => alias === 'sharedir');
  // Without an entry in the navigation there is nothing to wait for, so that counts as listed,
  // too. Only an entry not yet visited makes the action wait.
  const isListed = !entry || entry.visit;
  showView({ alias: 'sharedir', path: '/disk/sharedir', ...entry }, () => {
    if (isListed) store.dispatchIfLoaded('sharedir/location', node);
  });
  // The view can't place the node yet, so the action is stored with its payload instead of being
  // dispatched.
  if (!isListed) store.commit('control/defer', { action: 'sharedir/location', payload: node });
}
