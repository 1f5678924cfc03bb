import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { KEPT_SERVICE } from '../http/keptService';
import { ownServiceAddress, readSettings } from '../settings';
import { localFolder } from './localFolder';

/** Stands for the service that the client starts on this machine. */
export const OWN_SERVICE = 'local';

/** The drive service that was named last and has answered: links and the start at login name none. */
export function chosenService(applicationData: string): string | undefined {
  return read(applicationData, 'service') || undefined;
}

export function chooseService(applicationData: string, address: string): void {
  const name = nameOf(address, applicationData);
  if (chosenService(applicationData) !== name) write(applicationData, 'service', name);
}

/** Notes a service that the client has come to, and not started itself; an empty address forgets them all. */
export function noteFound(applicationData: string, address: string): void {
  const others = found(applicationData).filter((each) => each !== address);
  write(applicationData, 'found', address && [...others, address].join('\n'));
}

/** An own service never takes the place of such a one: it has another drive. */
export function wasFound(applicationData: string, address: string): boolean {
  return found(applicationData).includes(address);
}

function found(applicationData: string): string[] {
  return (read(applicationData, 'found') ?? '').split('\n').filter(Boolean);
}

/**
 * Whether the user's own service, which this client has, is somewhere else from its next start on: an order has
 * opened it to other machines, or closed it.
 */
export function ownServiceMoves({ applicationData, serviceAddress } = readSettings()): boolean {
  const isOwn = (chosenService(applicationData) ?? OWN_SERVICE) === OWN_SERVICE;
  const isKept = process.env[KEPT_SERVICE] === serviceAddress;
  return isOwn && isKept && serviceAddress !== ownServiceAddress(applicationData);
}

/**
 * Ends the name of all that is kept on this computer for one service alone: another may have given the same
 * numbers to its accounts.
 */
export function serviceMark({ applicationData, serviceAddress } = readSettings()): string {
  const service = nameOf(serviceAddress, applicationData);
  return service === read(applicationData, 'unmarked') ? '' : `@${service}`;
}

/**
 * Earlier versions had no marks. What they have kept stays with the service to which the client belonged
 * then, under the names that it has.
 */
export function keepUnmarked(applicationData: string, belongsTo: string): void {
  if (read(applicationData, 'unmarked') !== undefined) return;
  const isNew = !existsSync(join(localFolder(applicationData), 'shell'));
  write(applicationData, 'unmarked', isNew ? '' : nameOf(belongsTo, applicationData));
}

/** The user's own is not named by its address, which may be another one the next time. */
function nameOf(service: string, applicationData: string): string {
  if (service === ownServiceAddress(applicationData)) return OWN_SERVICE;
  return URL.canParse(service) ? new URL(service).origin : service;
}

function read(applicationData: string, name: string): string | undefined {
  try {
    return readFileSync(join(localFolder(applicationData), name), 'utf8').trim();
  } catch {
    return undefined;
  }
}

function write(applicationData: string, name: string, text: string): void {
  const file = join(localFolder(applicationData), name);
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(`${file}.new`, `${text}\n`);
  renameSync(`${file}.new`, file);
}
