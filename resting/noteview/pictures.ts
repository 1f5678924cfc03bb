/*
 * Makes the markup of a note's picture and brings picture files to the service. An upload takes
 * two steps: `NotePreUpload` announces size and MD5 and answers with an id and the final address,
 * then the bytes are posted under that id. A failure on the way is logged and ends in `undefined`,
 * so callers need no `catch`.
 */
import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { namespace } from '@shared/base/console';
import { APPIDS } from '@shared/base/constants';
import { serviceAddress } from '@shared/base/serviceAddress';
import { request } from '@shared/requests/request';
import { isOldIE } from '../isOldIE';

const logger = namespace('noteview');

/** The markup of a picture. Border and margin are in pixels. */
export function pictureMarkup(
  address: string,
  border?: number,
  margin?: number,
  width?: number,
  height?: number,
): string {
  // The browser writes the markup from a real element, so quotes in an address are escaped.
  const picture = document.createElement('img');
  const style = [border && `border:${border}px solid black;`, margin && `margin:${margin}px;`];
  const attributes = {
    src: address,
    class: 'zvimage',
    alt: 'img',
    style: style.join(''),
    width,
    height,
  };
  for (const [name, value] of Object.entries(attributes)) {
    // A missing width or height gets no attribute at all, rather than the word `undefined`.
    if (value !== undefined) picture.setAttribute(name, String(value));
  }
  return picture.outerHTML;
}

/** Answers the picture's address, or nothing when it didn't get there. */
export async function uploadPicture(file: File): Promise<string | undefined> {
  try {
    const bytes = new Uint8Array(await file.arrayBuffer());
    // Size and MD5 have to describe exactly the bytes posted below, since the service compares the
    // body with the announced MD5.
    const picture = {
      pic_type: 1,
      pic_size: file.size,
      pic_width: 1,
      pic_heigth: 1,
      pic_md5: bytesToHex(md5(bytes)),
    };
    const { pics } = await request.webapp({ name: 'NotePreUpload', data: { pics: [picture] } });
    const { pic_id = '', pic_url } = pics![0]!;
    const answer = await fetch(uploadAddress(pic_id), {
      method: 'POST',
      body: bytes,
      credentials: 'include',
    });
    const { rsp_header } = (await answer.json()) as { rsp_header?: { retcode?: number } };
    // The status alone says too little: a refused picture is also answered with 200, and only
    // `retcode` tells.
    if (answer.status === 200 && rsp_header?.retcode === 0) return pic_url;
    logger.error('图片粘贴出错，请重新尝试！');
  } catch {
    logger.error('笔记图片上传错误');
  }
  return undefined;
}

/** Old browsers reach other hosts only by way of the page's own. */
function uploadAddress(id: string): string {
  const usual = serviceAddress('/pic_uploader.fcg');
  const { host } = new URL(usual);
  // For a usual host `h` the old browser's path is `/proxy/domain/h/pic_uploader.fcg`, with the
  // same query.
  const address = isOldIE() ? serviceAddress(`/proxy/domain/${host}/pic_uploader.fcg`) : usual;
  return `${address}?${new URLSearchParams({ appid: String(APPIDS.DESKTOP), pid: id })}`;
}
