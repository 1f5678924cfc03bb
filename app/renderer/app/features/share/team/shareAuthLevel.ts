/** What a team's link lets people outside the team do. */
export const ShareAuthLevel = {
  UPLOAD_DOWNLOAD_READ: 10,
  UPLOAD_READ: 20,
  UPLOAD: 30,
  DOWNLOAD_READ: 40,
  READ: 50,
  UPLOAD_DELETE: 100,
  UPLOAD_READ_DELETE: 101,
  UPLOAD_DOWNLOAD_READ_DELETE: 102,
} as const;

const choices = [
  { key: ShareAuthLevel.DOWNLOAD_READ, text: '可查看、下载' },
  { key: ShareAuthLevel.READ, text: '仅可查看' },
  { key: ShareAuthLevel.UPLOAD, text: '仅可上传' },
  { key: ShareAuthLevel.UPLOAD_READ, text: '可上传、查看' },
  { key: ShareAuthLevel.UPLOAD_DOWNLOAD_READ, text: '可上传、查看、下载' },
];

/** The levels that a link may be given. Its top level bounds them; 0 bounds nothing. */
export function offeredLevels(topAuthLevel = 0): { key: number; text: string }[] {
  return choices.filter(({ key }) => key >= topAuthLevel);
}
