import type { SdkError } from '@bridge';
import type { DownloadItem, ExtReqHead, PackDownloadRsp, ShareDirOwner } from '@protocol';
import { constants } from '../base/constants';
import { cookie } from '../base/cookie';
import { serviceAddress } from '../base/serviceAddress';
import type { FileNode } from '../model/fileNode';
import { namespace as diskServices } from './diskServices';
import { groupBy, isDir, isFile } from './itemRecords';
import { request } from './request';

/** Where an item lies, and what opens it there. An empty one stands for the user's drive. */
export interface AddressContext {
  safe_token?: string;
  /** Gets the whole answer of the safebox, with its fresh token. */
  handleResponse?: (answer: { safe_token?: string }) => void;
  sharedir?: boolean;
  owner?: ShareDirOwner;
  /** Names the team space. */
  extReqHead?: ExtReqHead;
  /** The download type of `getSingleUrl`. */
  type?: number;
}

/** The download type of a picture in its full size. */
export const FULL_PICTURE = 16;

const commands = {
  safebox: ['SafeBoxFileBatchDownload', 'SafeBoxFilePackDownload', 'SafeBoxFileDocPreview'],
  group: ['ShareDirFileBatchDownload', 'ShareDirPkgDownload', 'ShareDirFileAbs'],
  team: ['ZyvoTeamFileBatchDownload', 'ZyvoTeamFilePackageDownload', 'ZyvoTeamFileDocDownloadAbs'],
  drive: ['DiskFileBatchDownload', 'DiskFilePackageDownload', 'DiskFileDocDownloadAbs'],
} as const;

/** The addresses behind items, wherever they lie. Each comes with the cookie that opens it. */
export const downloadUrlService = {
  async getSingleUrl(
    nodes: FileNode | readonly FileNode[],
    context: AddressContext = {},
  ): Promise<DownloadItem> {
    const [name] = commands[placeOf(context)];
    const body = { file_list: [nodes].flat().map(fileKeys), download_type: context.type ?? 0 };
    const answer = await request.webapp({ name, ...withProof(body, context) });
    const item = opened<{ file_list?: DownloadItem[] }>(answer, context).file_list?.[0] ?? {};
    keepCookie(item.cookie_name, item.cookie_value);
    return item;
  },

  async getPackUrl(
    nodes: FileNode | readonly FileNode[],
    context: AddressContext = {},
  ): Promise<PackDownloadRsp> {
    const [, name] = commands[placeOf(context)];
    const answer = await request.webapp({ name, ...withProof(packOf([nodes].flat()), context) });
    const pack = opened<PackDownloadRsp>(answer, context);
    keepCookie(pack.cookie_name, pack.cookie_value);
    return pack;
  },

  async getDocPreviewUrl(node: FileNode, context: AddressContext = {}): Promise<string> {
    const place = placeOf(context);
    const answer = await diskServices('PERSON').getDocPreviewUrl({
      name: commands[place][2],
      ...fileKeys(node),
      safe_token: context.safe_token,
      owner: place === 'group' ? context.owner : undefined,
      extReqHead: place === 'team' ? context.extReqHead : undefined,
    });
    const page = opened<DownloadItem & { cookie?: string }>(answer, context);
    const address = addressOf(page);
    if (!address) throw { ret: -1, msg: '请求预览链接失败' } satisfies SdkError;
    keepCookie(page.cookie_name, page.cookie);
    // The service calls itself by its own name, and the cookie holds for the one by which this client reaches it.
    const { pathname, search } = new URL(address);
    return serviceAddress(pathname + search);
  },
};

/** Empty when the answer holds none. */
export function addressOf(item: DownloadItem | undefined): string {
  return item?.https_download_url || item?.download_url || '';
}

function placeOf(context: AddressContext): keyof typeof commands {
  if (context.safe_token !== undefined) return 'safebox';
  if (context.sharedir) return 'group';
  return context.extReqHead?.zyvo_team_info ? 'team' : 'drive';
}

function withProof<Body extends object>(body: Body, context: AddressContext) {
  switch (placeOf(context)) {
    case 'safebox':
      return { data: { safe_req: body, safe_token: context.safe_token } };
    case 'group':
      return { data: { ...body, owner: context.owner } };
    case 'team':
      return { data: body, extReqHead: context.extReqHead };
    case 'drive':
      return { data: body };
  }
}

/** Without the safebox's wrapping. */
function opened<Inner>(answer: object | undefined, context: AddressContext): Inner {
  const wrapped: { safe_rsp?: Inner; safe_token?: string } = answer ?? {};
  if (wrapped.safe_rsp) context.handleResponse?.(wrapped);
  return wrapped.safe_rsp ?? (wrapped as Inner);
}

function packOf(nodes: readonly FileNode[]) {
  const name = [...nodes[0]!.getNameNoExt()].slice(0, 28).join('');
  const folders = Object.entries(groupBy(nodes, (node) => node.getPdirKey()));
  return {
    pdir_list: folders.map(([pdir_key, items]) => ({
      pdir_key,
      dir_list: isDir(items).map((dir) => ({ dir_key: dir.getId(), dir_name: dir.getName() })),
      file_list: isFile(items).map(fileKeys),
    })),
    zip_filename: encodeURIComponent(`${name}等${nodes.length}个文件`),
  };
}

function fileKeys(node: FileNode) {
  return { file_id: node.getId(), pdir_key: node.getPdirKey() };
}

/** An answer without one leaves the cookie that is there. */
function keepCookie(name: string | undefined, value: string | undefined): void {
  if (value) cookie.set(name || 'Vantor5K', value, { domain: constants.DOMAIN });
}
