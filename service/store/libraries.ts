/** The libraries that show files of all folders by what they are. */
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

export const onlineGroups = new Map<number, number>([
  [DocumentGroup.text, DocumentGroup.onlineText],
  [DocumentGroup.sheet, DocumentGroup.onlineSheet],
]);

export interface LibraryPlace {
  library: number;
  /** Group within the library; pictures start in group 1, which holds all that are in no other. */
  group: number;
}

const extensions: readonly [string, LibraryPlace][] = [
  [
    'doc docx wps docm dot dotx dotm rtf txt text pages md',
    { library: Library.documents, group: DocumentGroup.text },
  ],
  [
    'xls xlsx xlsm xltx xltm xlam xlsb et csv numbers',
    { library: Library.documents, group: DocumentGroup.sheet },
  ],
  ['ppt pptx dps pptm key', { library: Library.documents, group: DocumentGroup.slides }],
  ['pdf', { library: Library.documents, group: DocumentGroup.pdf }],
  ['vsd vsdx chm', { library: Library.documents, group: DocumentGroup.other }],
  [
    'jpg jpeg tif tiff png gif webp bmp exif raw image heic',
    { library: Library.pictures, group: 1 },
  ],
  [
    'mp3 wav wave acc aac aiff amr ape flac m4a mid midi ogg rtttl wma ram ra au xmf',
    { library: Library.music, group: 0 },
  ],
  [
    'mp4 mov mkv mpg mpeg dat f4a webm mod avi mpe mpeg4 wmv wmf asf m1v m2v m4b m4p m4v vob divx ' +
      'ogm ssa rmvb rm 3gp 3g2 3gp2 3gpp flv',
    { library: Library.videos, group: 0 },
  ],
];

const placeOfExtension = new Map(
  extensions.flatMap(([list, place]) => list.split(' ').map((extension) => [extension, place])),
);

export function libraryOf(filename: string): LibraryPlace {
  const place = placeOfExtension.get(extensionOf(filename));
  return place ?? { library: Library.none, group: 0 };
}

/** The part after the last dot in lower case; empty for ".profile" and for names without a dot. */
export function extensionOf(filename: string): string {
  const dot = filename.lastIndexOf('.');
  return dot > 0 ? filename.slice(dot + 1).toLowerCase() : '';
}
