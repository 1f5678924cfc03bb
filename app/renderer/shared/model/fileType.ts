import { typeOfEnding } from '@base/fileKinds';

const FOLDER_TYPE = 'file';
const DEFAULT_TYPE = 'nor';
const typesOfOnlineDocuments = ['mdoc', 'mxls'];
/** They tell little of what a file is. */
const VAGUE_TYPES = [DEFAULT_TYPE, 'sketch', 'damaged', 'bt'];

/** From a file's name to its type: the word that chooses its icon, its previewer and its category. */
export const fileType = {
  /** The lower-case text after the last dot; empty when there is none. */
  getExtByName(name?: string | null): string {
    return /\.([^.]+)$/.exec(name ?? '')?.[1]?.toLowerCase() ?? '';
  },

  getTypeByExt(extension: string): string {
    return typeOfEnding(extension);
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
    return !VAGUE_TYPES.includes(typeOfEnding(extension));
  },

  /** Shortens a long name in its middle; style 1 keeps more of it than style 2. */
  reviseFileName(name: string, style: 1 | 2): string | undefined {
    if (style === 1) return name.length > 24 ? `${name.slice(0, 8)}...${name.slice(-13)}` : name;
    if (style === 2) return name.length > 17 ? `${name.slice(0, 7)}...${name.slice(-7)}` : name;
    return undefined;
  },
};
