/** The film that the client hands to the video player. */
export interface VideoPlayRequest {
  uin: string | number;
  highdefinition_url: string;
  original_url: string;
  fileid: string;
  folderkey: string;
  filename: string;
  createtime: number;
  modifytime: number;
  filesize: number;
  viptype: number;
  cookie: string;
  /** Written all over the picture. */
  watermark?: string;
}
