import { isBelow } from '@base/client/versions';
import { logger } from '../common';

/** For which installed versions and which users an update is offered, as the service writes it. */
export interface UpdateRule {
  /** What the user reads. */
  message?: string;
  /** The folder of the feed, as an address or relative to the rules' own. */
  url?: string;
  /** The version that this rule installs. */
  version?: string;
  app_min_version?: string | null;
  app_max_version?: string | null;
  uid_modulus?: number | null;
  uid_modulo_result?: number[] | null;
  /** Offered to automatic checks unless false. */
  auto?: boolean | null;
  /** Offered to the user's own checks unless false. */
  manual?: boolean | null;
  force?: boolean | null;
}

export interface CheckContext {
  /** The signed-in user's number; nothing before the sign-in. */
  uid: string | number | undefined;
  /** The installed version. */
  version: string;
  /** Nobody asked for this check. */
  auto: boolean;
}

export function matches(rule: UpdateRule, context: CheckContext): boolean {
  const isOffered = (context.auto ? rule.auto : rule.manual) ?? true;
  return matchesVersion(rule, context.version) && matchesUser(rule, context.uid) && isOffered;
}

function matchesVersion(rule: UpdateRule, installed: string): boolean {
  const { version = '', app_min_version, app_max_version } = rule;
  try {
    if (!isBelow(installed, version)) return false;
    if (app_min_version && isBelow(installed, app_min_version)) return false;
    return !app_max_version || !isBelow(app_max_version, installed);
  } catch (error) {
    logger.error(`[auto updater] match version error ${String(error)}`);
    return false;
  }
}

/** Updates may go to some users first, by the remainder of their number. */
function matchesUser({ uid_modulus, uid_modulo_result }: UpdateRule, uid: CheckContext['uid']) {
  if (!uid_modulus || !uid_modulo_result?.length) return true;
  const number = Math.trunc(Number(uid));
  return Boolean(number) && uid_modulo_result.includes(number % uid_modulus);
}
