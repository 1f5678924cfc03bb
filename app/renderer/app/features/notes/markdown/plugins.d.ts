/**
 * Ambient types for two libraries; a top-level import or export here would turn them into
 * augmentations.
 */
declare module 'markdown-it-plantuml' {
  export default function plantuml(md: unknown, options: object): void;
}

declare module '@plantuml/core' {
  export function renderToString(
    lines: string[],
    onSuccess: (svg: string) => void,
    onError: (message: string) => void,
  ): void;
}
