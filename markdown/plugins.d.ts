/**
 * Types the plug-in's default export as a function that returns nothing.
 */
declare module 'markdown-it-plantuml' {
  export default function plantuml(md: unknown, options: object): void;
}
