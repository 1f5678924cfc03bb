import type { DownloadInfo } from '@bridge';
import type { DownloadItem, FileItem } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { unasked } from '@shared/requests/asked';
import { driveOf } from '@shared/requests/diskServices';
import { downloadUrlService } from '@shared/requests/downloadUrlService';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { spaceOf, type FolderPage } from '@shared/spaces';
import { toErrorInfo } from '../tasks';
import type { AddressBatches } from './addressBatches';
import type { DownloadOptions, ShareProtocolInfo } from './downloadOptions';

const DOWNLOAD_TYPE = 0;

/** A file, and what it belongs to. */
type Source = Pick<DownloadOptions, 'fileNode' | 'protocol' | 'shareDir'>;

/**
 * Where a file's bytes can be had, as the engine wants to hear it. `beside`: the versions of a document that
 * others saved at the same time, as files of their own.
 */
export async function fetchAddress(
  source: Source,
  batches?: AddressBatches,
): Promise<{ downloadInfo: DownloadInfo; beside: FileItem[] }> {
  const answer = await requestAddress(source, batches);
  const downloadUrl = answer?.https_download_url || answer?.download_url;
  if (!answer || !downloadUrl) {
    throw { ret: -1, msg: '获取下载地址失败' };
  }
  const downloadInfo = {
    filename: source.fileNode.getName(),
    fileSize: answer.file_size ?? source.fileNode.getSize(),
    fileMtime: answer.file_mtime,
    fileSha1: answer.file_sha ?? '',
    downloadUrl,
    downloadIp: answer.outside_download_ip ?? '',
    speedLimit: 200 * 1024,
    highPrority: true,
    channelCount: answer.concurrent || 3,
    blockSize: answer.block_size || 512 * 1024,
    cookie: { Cookie: `${answer.cookie_name}=${answer.cookie_value}` },
  };
  return { downloadInfo, beside: answer.beside ?? [] };
}

/**
 * A folder's own items, files first, all as they were at one moment: between two pages a renamed item
 * would slip past. Also the size of its whole tree.
 */
export async function listFolder(
  options: DownloadOptions,
): Promise<{ nodes: FileNode[]; size?: number }> {
  const { file_list = [], dir_list = [], size } = await requestListing(options);
  const { fileNode: folder } = options;
  const place = { pdir_key: folder.getId(), ppdir_key: folder.getPdirKey() };
  const nodes = [...file_list, ...dir_list].map((item) => new FileNode({ ...item, ...place }));
  return { nodes: [...new Map(nodes.map((node) => [node.getId(), node])).values()], size };
}

/** The same items. Folders among them know their sizes, with all that lies below them. */
export async function listWithSizes(options: DownloadOptions): Promise<FileNode[]> {
  const { nodes } = await listFolder(options);
  const folders = new Map(nodes.filter((node) => node.isDir()).map((node) => [node.getId(), node]));
  // A link's list tells them by itself.
  if (options.protocol || folders.size === 0) return nodes;
  const drive = driveOf(options.shareDir?.team_uin);
  const { dir_info_list = [] } = await drive.fetchDirInfo([...folders.keys()]);
  for (const { dir_key = '', total_file_size = 0 } of dir_info_list) {
    folders.get(dir_key)?.setSize(total_file_size);
  }
  return nodes;
}

async function requestAddress(
  { fileNode, protocol, shareDir }: Source,
  batches?: AddressBatches,
): Promise<DownloadItem | undefined> {
  const drive = driveOf(shareDir?.team_uin);
  const item = {
    ppdir_key: fileNode.getPPdirKey(),
    pdir_key: fileNode.getPdirKey(),
    file_id: fileNode.getId(),
    file_size: fileNode.getSize(),
    filename: fileNode.getName(),
  };
  if (protocol) {
    const answer = await drive.requestProtocolDownloadFile(DOWNLOAD_TYPE, item, protocol);
    return answer.file_list?.[0] ?? (answer as DownloadItem);
  }
  if (shareDir?.safebox) {
    return downloadUrlService.getSingleUrl(fileNode, spaceOf('safebox').addressContext?.());
  }
  if (shareDir?.sharedir && shareDir.owner) {
    return drive.requestShareDirDownloadFile(DOWNLOAD_TYPE, item, shareDir.owner);
  }
  return (
    (await batches?.take(fileNode, drive)) ??
    unasked(() => drive.disk().checkDownloadFile(DOWNLOAD_TYPE, item))
  );
}

async function requestListing({
  fileNode,
  protocol,
  shareDir,
}: DownloadOptions): Promise<FolderPage & { size?: number }> {
  const drive = driveOf(shareDir?.team_uin);
  const dirKey = fileNode.getId();
  if (protocol) {
    const listing = await withPassword(protocol, () =>
      drive.fetchWholeShareDirInfo(dirKey, fileNode.getName(), protocol.share_key),
    );
    return { ...listing, size: sizeOfShared(listing) };
  }
  const [listing, details] = await Promise.all([
    (shareDir?.safebox && spaceOf('safebox').listAll?.(dirKey)) ??
      drive.disk().fetchDirFileListAll(dirKey),
    drive.fetchDirInfo([dirKey]),
  ]);
  return { ...listing, size: details.dir_info_list?.[0]?.total_file_size };
}

/** Unknown where an older service doesn't tell the sizes of folders. */
function sizeOfShared({ file_list = [], dir_list = [] }: FolderPage): number | undefined {
  const sizes = [
    ...file_list.map(({ file_size = 0 }) => file_size),
    ...dir_list.map((folder) => folder.dir_detail_info?.total_file_size ?? NaN),
  ];
  const size = sizes.reduce((sum, each) => sum + each, 0);
  return Number.isNaN(size) ? undefined : size;
}

/** A listing brings no password: the service remembers for a day who gave it, a transfer lives longer. */
async function withPassword<Answer>(
  { share_key: shareKey, pwd: sharePwd }: ShareProtocolInfo,
  list: () => Promise<Answer>,
): Promise<Answer> {
  try {
    return await list();
  } catch (failure) {
    if (!sharePwd || toErrorInfo(failure).ret !== resultCodes.wrongSharePassword) throw failure;
    await shareServices('PERSON').openShare({ shareKey, sharePwd });
    return list();
  }
}
