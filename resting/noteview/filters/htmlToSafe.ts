import { translateNotepicUrl } from '@shared/base/urlTranslator';
import { parse, purify } from './purify';

/** A stored note as it may be shown: nothing runs or covers the page, and pictures load over https. */
export function HtmlToSafe(html: string): string {
  const body = parse(html);
  for (const element of body.querySelectorAll<HTMLElement>('[style]')) {
    if (element.style?.position === 'fixed') element.style.removeProperty('position');
  }
  for (const picture of body.querySelectorAll('img')) {
    const address = picture.getAttribute('src') ?? '';
    if (/^http:\/\//i.test(address)) picture.setAttribute('src', translateNotepicUrl(address));
  }
  return purify(body);
}
