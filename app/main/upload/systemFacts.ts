import { platform, release, type } from 'node:os';

/** How both engines are told about the system. */
export function systemFacts(): { type: string; system: string } {
  return { type: type(), system: `${platform()} ${release()}` };
}
