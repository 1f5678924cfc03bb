import { zvToast } from '@shared/ui';

export const MARKDOWN_HAS_NO_PICTURES = 'Markdown 笔记不支持粘贴图片，请使用图片链接';

/** Tells why a pasted picture is missing where nothing else came with it. */
export function refusePicture({ clipboardData }: ClipboardEvent, reason: string): void {
  const { files = [], types = [] } = clipboardData ?? {};
  const isPicture = [...files].some(({ type }) => type.startsWith('image/'));
  if (isPicture && !types.includes('text/plain')) zvToast.warn(reason);
}
