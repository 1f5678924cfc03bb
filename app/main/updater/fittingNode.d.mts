/**
 * Types the check for TypeScript callers; leaving `version` out compares with the running Node.js.
 */
export function isFitting(needed: string, version?: string): boolean;
