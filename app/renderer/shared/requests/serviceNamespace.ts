import type { RequestSpace } from '@protocol';
import { bussType, type BusinessTypeName } from '../base/businessTypes';

/**
 * Hands out one service object per business-type name, for the whole window: a team space that
 * becomes current is told to one object and reaches every view.
 */
export function serviceNamespace<Service>(
  create: (space: RequestSpace) => Service,
): (name: BusinessTypeName) => Service {
  const services = new Map<BusinessTypeName, Service>();
  return (name) => {
    const service = services.get(name) ?? create({ bussType: bussType[name] });
    services.set(name, service);
    return service;
  };
}
