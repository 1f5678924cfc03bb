import { shallowReactive } from 'vue';

/** Preview → where its picture is: at the preview itself while it is on its way, and nowhere when it is damaged. */
export const previewAddresses = new Map<string, string>();

/** Preview → why its picture can't come into the drive. It waits in its notes. */
export const refusals = shallowReactive(new Map<string, string>());

export function isPreview(address: string): boolean {
  return previewAddresses.has(address);
}

export function addressOf(preview: string): string {
  return previewAddresses.get(preview) ?? preview;
}
