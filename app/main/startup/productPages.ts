import { readSettings } from '@base/settings';

const paths = { download: '/update/', feedback: '/feedback' };

/** Pages of the service that people are sent to. */
export function productPage(name: keyof typeof paths): string {
  return new URL(paths[name], readSettings().serviceAddress).href;
}
