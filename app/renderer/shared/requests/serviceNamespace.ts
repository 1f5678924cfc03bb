import { bussType } from '../base/businessTypes';
import type { ServiceOptions } from './baseService';

/**
 * Hands out one service object per business-type name, for the whole window: a team space that
 * becomes current is told to one object and reaches every view.
 */
export function serviceNamespace<Service>(
  Class: new (options: ServiceOptions) => Service,
  fallbackType?: number,
): (name: string) => Service {
  const services = new Map<string, Service>();
  return (name) => {
    const known = services.get(name);
    if (known) return known;
    const type = (bussType as Record<string, number>)[name] || fallbackType;
    const service = new Class({ bussType: type });
    services.set(name, service);
    return service;
  };
}
