import type { SdkError } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import { RecycleNode } from '@shared/model/recycleNode';
import type { namespace as diskServices } from '@shared/requests/diskServices';
import { tellFailure, zvToast } from '@shared/ui';
import { Listing, pageLength } from '@core/listing';
import { DONE_OR_GONE, type ItemResult } from '@operations/batchRunner';
import { tellOfResults } from '@operations/runBatch';

type DiskService = ReturnType<typeof diskServices>;

const BY_NAME = 2;
const PAGE_SIZE = 100;

/** The entries of a recycle bin, by name. */
export function binListing<Root extends RecycleNode>(
  serviceOf: (root: Root) => DiskService,
): Listing<FileNode, Root> {
  return new Listing<FileNode, Root>({
    async request(root, place) {
      const { start } = place;
      const count = pageLength(PAGE_SIZE, place);
      const loadParams = { start, count, sortField: BY_NAME, sortReverse: false };
      const page = await serviceOf(root).fetchRecycleList({ loadParams });
      // What comes into the bin while the user pages on may stand on a page that they have passed.
      if (start === 0) root.setLatestRemoval(page.latest_dtime);
      const items = [...(page.dir_list ?? []), ...(page.file_list ?? [])];
      const finished = Boolean(page.finish_flag) || items.length === 0;
      const total = finished ? start + items.length : page.total_count;
      root.setUnlisted(total && total - start - items.length);
      return {
        nodes: items.map((item) => new RecycleNode(item)),
        // A short page that is not the last leaves out what the service still counts.
        hidden: finished ? 0 : count - items.length,
        finished,
        state: page.change_mark,
      };
    },
    failed: tellFailure,
  });
}

/** Answers those that have left the bin, and tells how it went. `alias` names the view in the log. */
export async function deleteForEver(
  alias: string,
  service: DiskService,
  nodes: FileNode[],
): Promise<FileNode[]> {
  const tellOfFailure = (error: unknown) => {
    const { ret, msg } = error as SdkError;
    namespace(alias).error(`realRmove fail ret: ${ret} msg: ${msg}`);
    tellFailure(error);
  };
  const answer = await service.removeRecycleDirFile({ fileNodes: nodes }).catch(tellOfFailure);
  if (!answer) return [];
  const { dir_list = [], file_list = [] } = answer;
  const refused: ItemResult[] = [...dir_list, ...file_list].filter(
    ({ retcode = 0 }) => !DONE_OR_GONE.includes(retcode),
  );
  const [first] = refused;
  if (!first) zvToast.ok(`已永久删除${nodes.length}个文件`);
  else if (refused.length === nodes.length)
    tellOfFailure({ ret: first.retcode, msg: first.retmsg });
  else tellOfResults('部分文件永久删除失败:', refused, nodes);
  // Another client may have restored an item meanwhile.
  const inBin = refused.filter(({ retcode }) => retcode !== resultCodes.recycleItemGone);
  const kept = new Set(inBin.map(({ dir_key, file_id }) => dir_key || file_id));
  return nodes.filter((node) => !kept.has(node.getId()));
}
