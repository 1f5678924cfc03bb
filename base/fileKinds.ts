/** Type → the endings of its files. It has a picture of its name in `app/static/icons/types`. */
export const endingsByType: Record<string, string> = {
  doc: 'doc docx wps docm dot dotx dotm rtf',
  xls: 'xls xlsx xlsm xltx xltm xlam xlsb et',
  ppt: 'ppt pptx dps pptm',
  pic: 'jpg jpeg tif tiff png gif webp bmp exif raw image heic',
  video:
    'mp4 mov mkv mpg mpeg dat f4a webm mod avi mpe mpeg4 wmv wmf asf ram m1v m2v m4b m4p m4v vob ' +
    'divx ogm ssa rmvb rm 3gp 3g2 3gp2 3gpp flv',
  audio: 'mp3 wav wave acc aac aiff amr ape flac m4a mid midi ogg rtttl wma ram ra au xmf',
  flv: 'fla swf',
  zip: 'zip rar tar jar 7z z 7-zip ace lzh arj gzip bz2 cab compress uue iso dmg',
  code: 'ini css js java as py php c cpp h cs plist html htm xml ipe proto',
  note: 'note',
  keynote: 'key',
  ipa: 'ipa',
  pdf: 'pdf',
  txt: 'txt text rp document',
  msg: 'msg oft',
  apk: 'apk',
  vsd: 'vsd vsdx',
  sketch: 'sketch',
  ps: 'psd psb',
  ai: 'ai eps svg',
  numbers: 'numbers',
  font: 'ttf opt fon ttc',
  pages: 'pages',
  nor: 'unknow srt ass chm hlp cnt asp bak bat exe exec dll xmin log msi old tmp',
  damaged: 'filebroken',
  bt: 'torrent',
};

// An ending that stands under two types belongs to the later one.
const typeByEnding = new Map(
  Object.entries(endingsByType).flatMap(([type, endings]) =>
    endings.split(' ').map((ending): [string, string] => [ending, type]),
  ),
);

/** From the ending of a file's name, in lower case, to the word that chooses its picture. */
export function typeOfEnding(ending: string): string {
  return typeByEnding.get(ending) ?? 'nor';
}
