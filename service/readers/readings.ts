/** What one reading may take before its process is ended. */
export interface Limits {
  milliseconds: number;
  megabytes: number;
}

const usual: Limits = { milliseconds: 15_000, megabytes: 512 };
const listing: Limits = { ...usual, milliseconds: 60_000 };
const long: Limits = { milliseconds: 120_000, megabytes: 2048 };

/**
 * All that makes sense of bytes from outside. Each is a function of plain values with an answer of
 * bounded size; it is loaded, with its libraries, only in a reader's process.
 */
export const readings = {
  documentText: {
    limits: usual,
    load: async () => (await import('../contents/extractText')).extractText,
  },
  pdfText: {
    limits: usual,
    load: async () => (await import('../contents/pdfText')).pdfText,
  },
  documentMarkup: {
    limits: usual,
    load: async () => (await import('../viewer/markup')).documentMarkup,
  },
  archiveContent: {
    limits: listing,
    load: async () => (await import('../archives/archiveContent')).archiveContent,
  },
  unpackingPlan: {
    limits: listing,
    load: async () => (await import('../archives/planUnpacking')).planUnpacking,
  },
  unpackedFiles: {
    limits: long,
    load: async () => (await import('../archives/unpackFiles')).unpackFiles,
  },
  convertedPdf: {
    limits: long,
    load: async () => (await import('../conversion/convertPdf')).convertPdf,
  },
  torrent: {
    limits: usual,
    load: async () => (await import('../offline/readTorrent')).readTorrent,
  },
  magnetLink: {
    limits: usual,
    load: async () => (await import('../offline/readTorrent')).readMagnet,
  },
  noteMarkup: {
    limits: usual,
    load: async () => (await import('../notes/writeNoteMarkup')).writeNoteMarkup,
  },
  pictureTags: {
    limits: usual,
    load: async () => (await import('../contents/pictureTags')).pictureTags,
  },
  pictureText: {
    limits: { ...usual, milliseconds: 120_000 },
    load: async () => (await import('../contents/pictureText')).pictureText,
  },
  qrPicture: {
    limits: usual,
    load: async () => (await import('../contents/qrPicture')).qrPicture,
  },
  timeTaken: {
    limits: usual,
    load: async () => (await import('../contents/mediaTime')).mediaTime,
  },
  smallPicture: {
    limits: usual,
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
  limits: Limits;
}

/** A reader says `begun` once it has loaded what it needs, and then how the reading went. */
export type Report =
  | { kind: 'begun' }
  | { kind: 'progress'; part: number }
  | { kind: 'done'; result: unknown; megabytes: number }
  | { kind: 'failed'; reason: string; megabytes: number };
