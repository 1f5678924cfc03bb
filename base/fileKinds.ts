/** The libraries show files of all folders by what they are. */
export const Library = { none: 0, documents: 1, pictures: 2, music: 3, videos: 4 } as const;

/** Groups of documents. Those made online have their own, and are listed with the others of their kind, too. */
export const DocumentGroup = {
  other: 0,
  text: 1,
  sheet: 2,
  slides: 3,
  pdf: 4,
  onlineText: 50,
  onlineSheet: 51,
} as const;

export interface LibraryPlace {
  library: number;
  /** Group within the library; pictures start in group 1, which holds all that are in no other. */
  group: number;
}

const inDocuments = (group: number): LibraryPlace => ({ library: Library.documents, group });
const texts = inDocuments(DocumentGroup.text);
const sheets = inDocuments(DocumentGroup.sheet);
const slides = inDocuments(DocumentGroup.slides);
const otherDocuments = inDocuments(DocumentGroup.other);
const pictures = { library: Library.pictures, group: 1 };
const videos = { library: Library.videos, group: 0 };
const music = { library: Library.music, group: 0 };
const nowhere = { library: Library.none, group: 0 };

const DEFAULT_TYPE = 'nor';

/**
 * The type of files with these endings, which has a picture of its name in `app/static/icons/types`, and
 * the library that shows them. Files that are there already move into it by a migration alone.
 */
const kinds: [type: string, endings: string, place?: LibraryPlace][] = [
  ['doc', 'doc docx wps docm dot dotx dotm odt rtf', texts],
  ['xls', 'xls xlsx xlsm xltx xltm xlam xlsb ods et', sheets],
  ['ppt', 'ppt pptx dps pptm odp', slides],
  ['pic', 'jpg jpeg tif tiff png gif webp bmp exif raw image heic', pictures],
  [
    'video',
    'mp4 mov mkv mpg mpeg dat f4a webm mod avi mpe mpeg4 wmv wmf asf m1v m2v m4b m4p m4v vob ' +
      'divx ogm ssa rmvb rm 3gp 3g2 3gp2 3gpp flv',
    videos,
  ],
  [
    'audio',
    'mp3 wav wave acc aac aiff amr ape flac m4a mid midi ogg rtttl wma ram ra au xmf',
    music,
  ],
  ['flv', 'fla swf'],
  ['zip', 'zip rar tar jar 7z z 7-zip ace lzh arj gzip bz2 cab compress uue iso dmg'],
  ['code', 'ini css js java as py php c cpp h cs plist html htm xml ipe proto'],
  ['note', 'note'],
  ['keynote', 'key', slides],
  ['ipa', 'ipa'],
  ['pdf', 'pdf', inDocuments(DocumentGroup.pdf)],
  ['txt', 'txt text', texts],
  ['txt', 'rp document'],
  ['msg', 'msg oft'],
  ['apk', 'apk'],
  ['vsd', 'vsd vsdx', otherDocuments],
  ['sketch', 'sketch'],
  ['ps', 'psd psb'],
  ['ai', 'ai eps svg'],
  ['numbers', 'numbers', sheets],
  ['font', 'ttf opt fon ttc'],
  ['pages', 'pages', texts],
  [DEFAULT_TYPE, 'md', texts],
  [DEFAULT_TYPE, 'csv', sheets],
  [DEFAULT_TYPE, 'chm', otherDocuments],
  ['damaged', 'filebroken'],
  ['bt', 'torrent'],
];

const kindByEnding = new Map(
  kinds.flatMap(([type, endings, place = nowhere]) =>
    endings.split(' ').map((ending) => [ending, { type, place }]),
  ),
);

/** From the ending of a file's name, in lower case, to the word that chooses its picture. */
export function typeOfEnding(ending: string): string {
  return kindByEnding.get(ending)?.type ?? DEFAULT_TYPE;
}

export function placeOfEnding(ending: string): LibraryPlace {
  return kindByEnding.get(ending)?.place ?? nowhere;
}
