/** From a file's name to its type: the word that chooses its icon, its previewer and its category. */

const extensionsByType: Record<string, string> = {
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

/** Types with an icon of their own. */
const IDENTIFIABLE_TYPES =
  'doc xls ppt note vsd pages keynote numbers msg zip pic video flv audio apk pdf txt ipa ps ai font code';

const FOLDER_TYPE = 'file';
const DEFAULT_TYPE = 'nor';
const typesOfOnlineDocuments = ['mdoc', 'mxls'];

// An extension that stands under two types belongs to the later one.
const typeByExtension = new Map(
  Object.entries(extensionsByType).flatMap(([type, extensions]) =>
    extensions.split(' ').map((extension): [string, string] => [extension, type]),
  ),
);

const identifiableExtensions = new Set(
  IDENTIFIABLE_TYPES.split(' ').flatMap((type) => extensionsByType[type]!.split(' ')),
);

export const fileType = {
  /** The lower-case text after the last dot; empty when there is none. */
  getExtByName(name?: string | null): string {
    return /\.([^.]+)$/.exec(name ?? '')?.[1]?.toLowerCase() ?? '';
  },

  getTypeByExt(extension: string): string {
    return typeByExtension.get(extension) ?? DEFAULT_TYPE;
  },

  /** `fallback` is the type of a name without an extension. */
  getTypeByName(name?: string | null, isFolder = false, fallback = DEFAULT_TYPE): string {
    if (isFolder) return FOLDER_TYPE;
    const extension = fileType.getExtByName(name);
    return extension ? fileType.getTypeByExt(extension) : fallback;
  },

  getTypeByMorvaneDocType(documentType?: number): string {
    return typesOfOnlineDocuments[documentType ?? -1] ?? DEFAULT_TYPE;
  },

  getFolderType: () => FOLDER_TYPE,
  getDefaultFileType: () => DEFAULT_TYPE,

  /** Whether files of this extension have an icon of their own. */
  canIdentify(extension: string): boolean {
    return identifiableExtensions.has(extension);
  },

  /** Shortens a long name in its middle; style 1 keeps more of it than style 2. */
  reviseFileName(name: string, style: 1 | 2): string | undefined {
    if (style === 1) return name.length > 24 ? `${name.slice(0, 8)}...${name.slice(-13)}` : name;
    if (style === 2) return name.length > 17 ? `${name.slice(0, 7)}...${name.slice(-7)}` : name;
    return undefined;
  },
};
