/** Milliseconds for the whole of a reading. */
const usual = 15_000;
const listing = 60_000;
const long = 5 * 60_000;

/**
 * All that makes sense of bytes from outside. Each is a function of plain values with an answer of
 * bounded size; it is loaded, with its libraries, only in a reader's process.
 */
export const readings = {
  documentText: {
    milliseconds: usual,
    load: async () => (await import('../contents/extractText')).extractText,
  },
  pdfText: {
    milliseconds: usual,
    load: async () => (await import('../contents/pdfText')).pdfText,
  },
  documentMarkup: {
    milliseconds: usual,
    load: async () => (await import('../viewer/markup')).documentMarkup,
  },
  archiveContent: {
    milliseconds: listing,
    load: async () => (await import('../archives/archiveContent')).archiveContent,
  },
  unpackingPlan: {
    milliseconds: listing,
    load: async () => (await import('../archives/planUnpacking')).planUnpacking,
  },
  unpackedFiles: {
    milliseconds: long,
    load: async () => (await import('../archives/unpackFiles')).unpackFiles,
  },
  convertedPdf: {
    milliseconds: long,
    load: async () => (await import('../conversion/convertPdf')).convertPdf,
  },
  torrent: {
    milliseconds: usual,
    load: async () => (await import('../offline/readTorrent')).readTorrent,
  },
  magnetLink: {
    milliseconds: usual,
    load: async () => (await import('../offline/readTorrent')).readMagnet,
  },
  noteMarkup: {
    milliseconds: usual,
    load: async () => (await import('../notes/writeNoteMarkup')).writeNoteMarkup,
  },
  pictureTags: {
    milliseconds: usual,
    load: async () => (await import('../contents/pictureTags')).pictureTags,
  },
  pictureText: {
    milliseconds: 120_000,
    load: async () => (await import('../contents/pictureText')).pictureText,
  },
  timeTaken: {
    milliseconds: usual,
    load: async () => (await import('../contents/mediaTime')).mediaTime,
  },
  smallPicture: {
    milliseconds: usual,
    load: async () => (await import('../contents/smallPicture')).smallPicture,
  },
};

export type ReadingName = keyof typeof readings;

type Reading<Name extends ReadingName> = Awaited<ReturnType<(typeof readings)[Name]['load']>>;
export type ValuesOf<Name extends ReadingName> = Parameters<Reading<Name>>;
export type ResultOf<Name extends ReadingName> = Awaited<ReturnType<Reading<Name>>>;

export interface Order {
  name: ReadingName;
  values: unknown[];
}

/** A reader says `begun` once it has loaded what it needs, and then how the reading went. */
export type Report =
  | { kind: 'begun' }
  | { kind: 'progress'; part: number }
  | { kind: 'done'; result: unknown; megabytes: number }
  | { kind: 'failed'; reason: string; megabytes: number };
