/*
 * Takes one file from a plain form into a temporary file and hands it to `intake`, which puts it
 * in its folder. The answer is a page whose script passes the result to the parent frame. While a
 * form arrives it stands in `arriving`, so that several forms of one user are measured together
 * against the room that user has. The temporary file is removed at the end, whatever happened.
 */
import { open, rm } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { resultCodes } from '@protocol';
import { freshFolder } from '@service/freshFolder';
import { answerPage, html } from '@service/site/html';
import { browserCaller } from '@service/site/browserCaller';
import type { ServiceCore } from '@service/part';
import { Refusal } from '@service/refusal';
import { newKey } from '@service/store/keys';
import { checkDiskRoom } from '@service/transfer/diskRoom';
import { formChunks, type FormPart } from './formParts';

/** A page waits three minutes. */
const LARGEST_FORM = 4 * 1024 ** 3;
/**
 * The folder's key is gathered from chunks in memory, so its length is capped.
 */
const LONGEST_KEY = 256;

interface ArrivingForm {
  uin: number;
  size: number;
}

/** `POST /diffsync/`: one whole file by a plain form, answered by a page for a hidden frame. */
export class FormRoad {
  private readonly folder: string;
  private readonly arriving = new Set<ArrivingForm>();

  constructor(private readonly core: ServiceCore) {
    this.folder = freshFolder(core.dataFolder, 'forms');
  }

  async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const ret = await this.take(request).then(
      () => resultCodes.done,
      (error: unknown) => {
        if (error instanceof Refusal) return error.code;
        throw error;
      },
    );
    const script = `parent.zyvo_post_end({ ret: ${ret} });`;
    answerPage(response, 200, '上传', html``, "'self'", { style: '', script });
  }

  private async take(request: IncomingMessage): Promise<void> {
    const { store, rights, intake } = this.core;
    const caller = browserCaller(this.core, request);
    if (!caller) throw new Refusal(resultCodes.pageSignInEnded);
    const path = join(this.folder, newKey());
    const room = this.mostRoomOf(caller.uin);
    const form = { uin: caller.uin, size: 0 };
    // This runs for each chunk before it is written. With room for 512 KiB, two forms of one user
    // at 300 KiB each make 600, and the chunk that crosses the limit is refused.
    const check = (bytes: number) => {
      form.size += bytes;
      const own = [...this.arriving].filter(({ uin }) => uin === caller.uin);
      const size = own.reduce((sum, each) => sum + each.size, 0);
      if (size > room) throw new Refusal(resultCodes.noSpaceLeft);
      checkDiskRoom(this.folder, bytes);
    };
    // The form has to be in the set before its first chunk, or `check` would leave out its own
    // size.
    this.arriving.add(form);
    try {
      const file = await receive(request, path, check).finally(() => this.arriving.delete(form));
      await intake.take({ store, rights, caller }, { path, ...file });
    } finally {
      // With `force` it is no error if nothing is left at the path.
      await rm(path, { force: true });
    }
  }

  /** The form names its folder, and so the quota, only after the file. It has to fit somewhere. */
  private mostRoomOf(uin: number): number {
    const { spaces, groups, teams } = this.core.store;
    const joined = [...groups.ofMember(uin), ...teams.ofMember(uin)].map(({ space }) => space);
    const room = [spaces.driveOf(uin).id, ...joined].map((space) => spaces.freeBytes(space));
    // The user's own drive is in the list, so `Math.max` never meets an empty one.
    return Math.max(...room);
  }
}

/** Writes the form's first file to the path. `check` refuses what has no room. */
async function receive(request: IncomingMessage, path: string, check: (bytes: number) => void) {
  // The flag `x` makes opening fail if the path already exists, and only the service's own account
  // may read the file.
  const file = await open(path, 'ax', 0o600);
  let filePart: FormPart | undefined;
  let folderKey = '';
  try {
    for await (const [part, chunk] of formChunks(request, LARGEST_FORM)) {
      // The first part with a file name becomes the file; further files are read past but not
      // written.
      if (part.filename) filePart ??= part;
      // `formChunks` yields the same object for all chunks of a part, so identity tells the parts
      // apart even if their names are equal.
      if (part === filePart) {
        check(chunk.length);
        await file.appendFile(chunk);
      } else if (part.name === 'pdir')
        folderKey = (folderKey + chunk.toString()).slice(0, LONGEST_KEY);
    }
    // The bytes are forced to disk before the intake gets the path.
    await file.sync();
  } finally {
    await file.close();
  }
  return { folderKey, name: filePart?.filename ?? '' };
}
