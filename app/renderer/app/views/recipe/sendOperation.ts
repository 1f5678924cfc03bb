import { emitter } from '@core/emitter';
import { here, type Place } from '@core/place';
import type { FileNode } from '@shared/model/fileNode';

/** Whose operations carry it out: those of the drive or of the team space. */
export type Operator = 'operator:action' | 'teamOperator:action';

/** A name is typed at once, even before the operations are loaded: the next key is for its field. */
export function sendOperation(
  method: string,
  items: object[],
  options: Place & { payload?: unknown } = here(),
  operator: Operator = 'operator:action',
): void {
  const nodes = items as FileNode[];
  if (method === 'rename') nodes[0]?.setRenaming(true);
  else emitter.emit(operator as 'operator:action', method as 'remove', nodes, options);
}
