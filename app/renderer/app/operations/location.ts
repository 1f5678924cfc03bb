import type { SdkError } from '@bridge';
import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import type { FileNode } from '@shared/model/fileNode';
import { groupOf } from '@shared/model/shareDirNode';
import { spaceOf, type Space } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import { firstOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { showView } from './showView';

/** Items of shared groups and the destinations of uploads know where they lie. */
type PlacedNode = FileNode & { getCategory?(): string | undefined };

const logger = namespace('operator');

/** Opens the folder that holds a file, or a folder itself, in the view of its space. */
export async function location(nodes: Nodes, _options?: OperatorOptions): Promise<void> {
  const node: PlacedNode | undefined = firstOf(nodes);
  if (!node) return;
  node.setSelected(false);
  const { control, nav, safebox } = store.state;
  const isSafeboxSearch =
    control.searching && nav.curModAlias === 'safebox' && safebox?.status === 'opened';
  const category = isSafeboxSearch ? 'safebox' : node.getCategory?.();
  if (category === 'sharedir' || groupOf(node)) return locateInGroup(node);
  await openFolder(spaceOf(category, node), node.isDir() ? node.getId() : node.getPdirKey());
}

export async function openFolder(space: Space, dirKey: string): Promise<void> {
  try {
    const path = (await space.path?.(dirKey)) ?? [];
    showView(space.home, () => store.view(space.home.alias).dispatch('location', path));
  } catch (error) {
    const { ret, msg } = error as SdkError;
    logger.error(`location fail ret: ${ret} msg: ${msg}`);
    zvToast.error(failureText(error));
  }
}

/** The service tells no paths in a group: its view looks among the folders that it has listed. */
function locateInGroup(node: FileNode): void {
  const { nav } = store.state;
  const mod = { alias: 'sharedir', path: '/disk/sharedir' };
  const entry = nav.navGroups.flat().find(({ alias }) => alias === mod.alias);
  if (nav.curModAlias !== mod.alias) store.commit('nav/switchModule', { mod: entry ?? mod });
  if (!entry || entry.visit) store.dispatchIfLoaded('sharedir/location', node);
  else store.commit('control/defer', { action: 'sharedir/location', payload: node });
}
