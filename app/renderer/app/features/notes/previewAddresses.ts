/** Preview → where its picture is: at the preview itself while it is on its way, and nowhere when it was refused. */
export const previewAddresses = new Map<string, string>();

export function isPreview(address: string): boolean {
  return previewAddresses.has(address);
}

export function addressOf(preview: string): string {
  return previewAddresses.get(preview) ?? preview;
}
