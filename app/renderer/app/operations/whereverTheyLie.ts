import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import type { BatchAnswer, Space } from '@shared/spaces';

type Send = (nodes: FileNode[]) => Promise<BatchAnswer>;

/**
 * The service refuses what somebody has moved out of the folder in which it was seen. That is right for a
 * view of folders. A library or a search shows the items themselves: there they are meant wherever they
 * lie by now.
 */
export function whereverTheyLie(mod: string, { home }: Space, send: Send): Send {
  if (mod === home.alias) return send;
  return async (nodes) => {
    const { dir_list = [], file_list = [] } = await send(nodes);
    const moved = new Set(
      [...dir_list, ...file_list]
        .filter(({ retcode }) => retcode === resultCodes.movedAway)
        .map(keyOf),
    );
    if (moved.size === 0) return { dir_list, file_list };
    const again = await send(nodes.filter((node) => moved.has(node.getId())).map(withoutPlace));
    const isSettled = (result: Result) => !moved.has(keyOf(result));
    return {
      dir_list: [...dir_list.filter(isSettled), ...(again.dir_list ?? [])],
      file_list: [...file_list.filter(isSettled), ...(again.file_list ?? [])],
    };
  };
}

type Result = { dir_key?: string; file_id?: string };
const keyOf = ({ dir_key, file_id }: Result) => file_id || dir_key;

function withoutPlace(node: FileNode): FileNode {
  const [id, name] = [node.getId(), node.getName()];
  return new FileNode(
    node.isDir() ? { dir_key: id, dir_name: name } : { file_id: id, filename: name },
  );
}
