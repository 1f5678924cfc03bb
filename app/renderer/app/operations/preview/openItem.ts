import { serviceAddress } from '@shared/base/serviceAddress';
import type { FileNode } from '@shared/model/fileNode';
import type { GroupOwner } from '@shared/requests/shareService';
import { reportPreview } from '@features/preview';
import { callerSpace } from '../operatorOptions';
import { playInCloud } from './cloudPlay';
import { openPreviewer, type Options } from './openPreviewer';

export async function openItem(node: FileNode, options: Options): Promise<void> {
  const space = callerSpace(options, node);
  const { owner } = space.downloadContext;
  console.log(`[operator] preview a file of type ${node.getType()} in ${options.mod}`);
  if (!node.canPreview()) return;
  else if (node.isVideo()) await playInCloud(node, space);
  else if (node.isMorvaneDoc()) openOnlineDocument(node, options, owner);
  else await openPreviewer(node, options, space);
}

function openOnlineDocument(node: FileNode, options: Options, owner?: GroupOwner): void {
  const query = new URLSearchParams({
    type: 'morvaneDoc',
    mod: options.mod ?? '',
    fileId: node.getId(),
    pdirKey: node.getPdirKey(),
    ...(owner && {
      sharedirOwner: String(owner.share_root_dir_uin),
      sharedirRootKey: String(owner.share_root_dir_key),
    }),
  });
  reportPreview(node, options);
  window.open(serviceAddress(`/trans?${query}`));
}
