import type { RequestSpace } from '@protocol';
import { bussType, type BusinessTypeName } from '../base/businessTypes';

export interface ServiceNamespace<Service> {
  (name: BusinessTypeName): Service;
  /** The requests of one team, whichever team is current when they go out. */
  ofTeam(teamUin: number): Service;
}

/**
 * Hands out one service object per business-type name, for the whole window: a team space that
 * becomes current is told to one object and reaches every view.
 */
export function serviceNamespace<Service>(
  create: (space: RequestSpace) => Service,
): ServiceNamespace<Service> {
  const services = new Map<BusinessTypeName, Service>();
  const teams = new Map<number, Service>();
  const namespace = (name: BusinessTypeName) => {
    const service = services.get(name) ?? create({ bussType: bussType[name] });
    services.set(name, service);
    return service;
  };
  const ofTeam = (teamUin: number) => {
    const service = teams.get(teamUin) ?? create({ bussType: bussType.ZYVO_TEAM, teamUin });
    teams.set(teamUin, service);
    return service;
  };
  return Object.assign(namespace, { ofTeam });
}
