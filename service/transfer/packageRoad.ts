import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { HttpError } from '../http/bodies';
import type { Store } from '../store';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { freeFolderName, freeName } from '../store/names';
import { checkCookie, lifetimeOfKeys } from './downloadRoad';
import type { AccessKeys } from './accessKeys';
import type { BlobStore } from './blobStore';

/** Chosen items that come as one archive. */
export interface Package {
  uin: number;
  name: string;
  folders: number[];
  files: number[];
}

/** `GET /package`: an archive that is made while it is sent, so it needs no space of its own. */
export class PackageRoad {
  private readonly packages = new Map<string, { content: Package; expires: number }>();

  constructor(
    private readonly store: Store,
    private readonly blobs: BlobStore,
    private readonly keys: AccessKeys,
    private readonly now: () => number,
  ) {}

  /** Answers the key of the archive's address. */
  offer(content: Package): string {
    const key = randomBytes(24).toString('base64url');
    this.packages.set(key, { content, expires: this.now() + lifetimeOfKeys });
    return key;
  }

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const found = this.packages.get(url.searchParams.get('key') ?? '');
    if (!found || found.expires <= this.now()) {
      throw new HttpError(403, 'This address no longer holds');
    }
    const { uin, name } = found.content;
    checkCookie(this.keys, request, { uin });
    response.writeHead(200, {
      'content-type': 'application/zip',
      'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
      'cache-control': 'no-store',
    });
    const archive = new ZipFile();
    archive.on('error', (error: Error) => response.destroy(error));
    this.addChosen(archive, found.content);
    archive.end();
    await pipeline(archive.outputStream, response).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
    });
  }

  tidy(): void {
    for (const [key, { expires }] of this.packages) {
      if (expires <= this.now()) this.packages.delete(key);
    }
  }

  /** Items chosen from several folders may have one name: in the archive each gets its own. */
  private addChosen(archive: ZipFile, { files, folders }: Package): void {
    const taken = new Set<string>();
    const named = <Item extends { name: string }>(item: Item, free: typeof freeName): Item => {
      const name = free(item.name, (wanted) => taken.has(wanted));
      taken.add(name);
      return { ...item, name };
    };
    for (const id of folders) {
      const folder = this.store.folders.byId(id);
      if (folder) this.addFolder(archive, named(folder, freeFolderName), '');
    }
    for (const id of files) {
      const file = this.store.files.byId(id);
      if (file) this.addFile(archive, named(file, freeName), '');
    }
  }

  private addFolder(archive: ZipFile, folder: Folder, place: string): void {
    if (folder.recycled !== null) return;
    const path = `${place}${entryName(folder.name)}/`;
    archive.addEmptyDirectory(path, { mtime: new Date(folder.modified) });
    for (const file of this.store.files.list(folder.id)) this.addFile(archive, file, path);
    for (const child of this.store.folders.list(folder.id)) this.addFolder(archive, child, path);
  }

  /** Stored, not squeezed: most large files are squeezed already, and the archive comes faster. */
  private addFile(archive: ZipFile, file: DriveFile, place: string): void {
    if (file.recycled !== null) return;
    archive.addFile(this.blobs.path(file.sha), place + entryName(file.name), {
      mtime: new Date(file.modified),
      mode: 0o100644,
      compress: false,
    });
  }
}

/** Archives know no backslash in names; where one unpacks it, it would lead elsewhere. */
function entryName(name: string): string {
  return name.replaceAll('\\', '_');
}
