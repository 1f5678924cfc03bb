/** A setting that the page's document carries as `<meta name="…">`; empty when it has none. */
export function pageSetting(name: string): string {
  return document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)?.content ?? '';
}
