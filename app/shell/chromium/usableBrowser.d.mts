/**
 * Types for TypeScript code that imports the plain JavaScript module beside it.
 */
export const browserNames: string[];
export function isUsableBrowser(path: string): boolean;
