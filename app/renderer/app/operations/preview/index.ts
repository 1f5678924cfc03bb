import type { PreviewOptions } from '@features/preview';
import { inSameEvent } from '@shared/ui';
import { firstOf, type Nodes, type OperatorOptions } from '../operatorOptions';

/** Opens the first item where its kind is shown: in a previewer, the player or the system's browser. */
export async function preview(
  nodes: Nodes,
  options: OperatorOptions & PreviewOptions,
): Promise<void> {
  const node = firstOf(nodes);
  if (node) await (await inSameEvent(import('./openItem'))).openItem(node, options);
}

/** The same for a team's items, whose pictures, documents and archives get a window of their own. */
export async function previewInTeam(nodes: Nodes, options: OperatorOptions): Promise<void> {
  const node = firstOf(nodes);
  if (node) await (await inSameEvent(import('./openItem'))).openTeamItem(node, options);
}
