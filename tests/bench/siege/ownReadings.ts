import { hash } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import type { ExtReqHead } from '@protocol';
import { pdf, video } from '../../../service/seed/contents';
import type { TestUser } from '../../../service/testing';

type Read = (user: TestUser, mark: string, team: Place) => Promise<void>;

interface Place {
  top: string;
  head: ExtReqHead;
}

/** What a user asks for whose documents are small: a film's cover, another format, a word in a text. */
export async function ownReadings(): Promise<Record<string, Read>> {
  const film = await video('-t', '1');
  return {
    async cover(user, mark) {
      const file_id = await bring(user, `${mark}.mp4`, Buffer.concat([film, Buffer.from(mark)]));
      const request = { dir_list: [{ dir_key: user.mainFolder }] };
      const { dir_list } = await user.command('DiskDirBatchList', request);
      const item = dir_list![0]!.file_list!.find((each) => each.file_id === file_id);
      const { ok } = await fetch(`${item!.ext_info!.thumb_url}?size=256`);
      if (!ok) throw new Error('The film has no cover');
    },

    async conversion(user, mark) {
      const file_id = await bring(user, `${mark}.pdf`, pdf(mark));
      const task = await user.command('PdfConvertOffice', { file_item: { file_id } });
      for (let status = 1; status < 100;) {
        ({ status = 0 } = await user.command('PdfConvertProgress', task));
        if (status <= 0) throw new Error('The document was not converted');
      }
    },

    /** In a team, whose other members have brought documents as well. */
    async search(user, mark, team) {
      await bring(user, `${mark}.txt`, Buffer.from(`the word ${mark}`), team);
      const request = { keyword: mark, type: 10 };
      for (let isFound = false; !isFound; await delay(100)) {
        const answer = await user
          .command('FileSearchbyKeyWord', request, team.head)
          .catch(() => {});
        isFound = Boolean(answer?.search_result_list?.length);
      }
    },
  };
}

async function bring(
  user: TestUser,
  filename: string,
  content: Buffer,
  place?: Place,
): Promise<string> {
  const request = {
    pdir_key: place?.top ?? user.mainFolder,
    filename,
    file_size: content.length,
    file_sha: hash('sha1', content),
    file_data: content.toString('base64'),
  };
  return (await user.command('DiskFileUpload', request, place?.head)).file_id!;
}
