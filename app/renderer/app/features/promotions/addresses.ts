import { pageSetting } from '@shared/base/pageSetting';
import { serviceAddress } from '@shared/base/serviceAddress';

/** A road of the promotions' service. */
export function promotionAddress(path: string): string {
  return inServiceScheme(
    new URL(path, pageSetting('promotionAddress') || serviceAddress('/')).href,
  );
}

/** Never plain http beside an https service. Empty for what is no web address. */
export function inServiceScheme(address: unknown): string {
  if (typeof address !== 'string' || !/^(https?:)?\/\//i.test(address)) return '';
  return address.replace(/^(http:)?\/\//i, `${new URL(serviceAddress('/')).protocol}//`);
}
