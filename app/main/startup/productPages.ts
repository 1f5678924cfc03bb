import { readSettings } from '../../settings';

/** Pages of the service that people are sent to. */
export function productPage(name: 'download' | 'feedback'): string {
  return new URL(`/${name}`, readSettings().serviceAddress).href;
}
