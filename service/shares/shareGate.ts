import { hash } from 'node:crypto';
import { resultCodes } from '@protocol';
import { waitText, WrongTries } from '../accounts/wrongTries';
import type { Actor } from '../commands/command';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { Caller } from '../rights';
import type { Share } from '../store/shares';
import { isSame } from '../transfer/accessKeys';
import { requireUse } from './linkLevels';
import { isExpired, isOpenTo } from './linkRule';
import type { SharePasswords } from './sharePasswords';

/** The `uin` of a visitor who is not signed in. */
export const NOBODY = 0;

export const ADMITTED_FOR = 24 * 60 * 60 * 1000;
/** A client asks for each file of a folder by itself, and for a film again and again. */
const LONGEST_GAP = 60 * 60 * 1000;
/** Of many accounts in one network some mistype, and none is to keep the others waiting for long. */
const limitsOfNeighbours = { freeTries: 50, longestWait: 30_000 };

/** Says who is let into a link, for commands and pages alike. */
export class ShareGate {
  private readonly wrongTries: WrongTries;
  /** Those of all accounts in a network. */
  private readonly triesOfNeighbours: WrongTries;
  /** When a person last took something of a link, the latest at the end. */
  private readonly lastTaken = new Map<string, number>();

  constructor(
    private readonly core: ServiceCore,
    readonly passwords: SharePasswords,
  ) {
    this.wrongTries = new WrongTries(() => core.now());
    this.triesOfNeighbours = new WrongTries(() => core.now(), limitsOfNeighbours);
  }

  /** Refuses, with the reason, a link that nobody can use. */
  find(key = ''): Share {
    const share = this.core.store.shares.byKey(key);
    const refusal = share ? whyClosed(this.core, share) : new Refusal(resultCodes.shareGone);
    if (refusal) throw refusal;
    return share!;
  }

  /** Refuses, with the reason, a guest whose link has ended since they came in. */
  checkStillIn({ proof }: Caller): void {
    const share = this.find(proof.shareKey);
    if (!isOpenTo(share, proof, this.core.now())) throw new Refusal(resultCodes.shareGone);
  }

  /** The user needs no password: there is none, it is their own, or they gave it within a day. */
  knows(share: Share, uin: number): boolean {
    return !share.sealed_password || this.isInside(share, uin);
  }

  /** Lets somebody in who needs no password or gave it. People are counted once a day. */
  admit(visitor: Actor, share: Share): void {
    const { uin } = visitor.caller;
    if (!this.isInside(share, uin)) {
      // Others may have come in since the link was found.
      if (isUsedUp(this.find(share.key))) throw new Refusal(resultCodes.shareUsedUp);
      countUse(visitor, share, 'visits');
    }
    if (uin !== NOBODY) this.core.store.shares.admit(share, uin);
  }

  /** Counts a client's download, however many requests it takes. */
  countDownload(guest: Actor, share: Share): void {
    const now = this.core.now();
    for (const [name, time] of this.lastTaken) {
      if (now - time < LONGEST_GAP) break;
      this.lastTaken.delete(name);
    }
    const name = `${share.id} ${guest.caller.uin}`;
    if (!this.lastTaken.delete(name)) countUse(guest, share, 'downloads');
    this.lastTaken.set(name, now);
  }

  /** The link's maker, and who was let in within a day. */
  isInside(share: Share, uin: number): boolean {
    if (share.maker === uin) return true;
    const guest = this.core.store.shares.guest(share.id, uin);
    const isRecent = guest !== undefined && this.core.now() - guest.admitted < ADMITTED_FOR;
    return isRecent && guest.password_version === share.password_version;
  }

  /**
   * Wrong tries count against the network from which they come: anybody can come under many new names or
   * none. An account that is older than the link has a count of its own, and waits for others only where
   * very many guess, as it may be one of many that were made in time.
   */
  checkPassword(share: Share, from: { uin: number; network: string }, given = ''): void {
    const { uin, network } = from;
    if (!share.sealed_password || share.maker === uin) return;
    const account = this.core.store.accounts.byUin(uin);
    const isOlder = account && account.created < share.created;
    const counts: [WrongTries, guesser: string][] = isOlder
      ? [
          [this.wrongTries, `account ${uin}`],
          [this.triesOfNeighbours, network],
        ]
      : [[this.wrongTries, network]];
    const guessed = `${share.key} ${share.password_version}`;
    const mayBeGuess = given !== '' && !this.knows(share, uin);
    const waits = counts.map(([tries, guesser]) => tries.waitFor(guesser, guessed));
    const wait = Math.max(...waits);
    if (mayBeGuess && wait > 0) {
      const where = waits.at(-1) === wait ? '你所在的网络中' : '';
      throw new Refusal(resultCodes.tooManyTries, where + waitText(wait));
    }
    if (given && isSame(given, this.passwords.of(share))) {
      if (isOlder && mayBeGuess) this.triesOfNeighbours.forget(network, guessed);
      return;
    }
    for (const [tries, guesser] of mayBeGuess ? counts : []) {
      tries.add(guesser, guessed, hash('sha256', given));
    }
    throw new Refusal(resultCodes.wrongSharePassword);
  }
}

/** Why nobody at all can use the link; nothing where somebody may. */
export function whyClosed(
  { store, rights, now }: Pick<ServiceCore, 'store' | 'rights' | 'now'>,
  share: Share,
): Refusal | undefined {
  const { shares, notes, accountStates } = store;
  if (accountStates.isFrozen(share.maker)) {
    return new Refusal(resultCodes.shareGone, '分享者的账号受限，暂时无法访问');
  }
  if (isExpired(share, now())) return new Refusal(resultCodes.shareExpired);
  const items = [...shares.folders(share.id, 0, 50), ...shares.files(share.id, 0, 50)];
  if (items.length === 0) {
    const hasNotes = notes.ofShare(share.id).length > 0;
    return hasNotes ? undefined : new Refusal(resultCodes.sharedItemsGone);
  }
  const maker = { uin: share.maker, session: '', proof: {} };
  const isOpen = items.some((item) => rights.allows(maker, 'read', item));
  if (isOpen) return undefined;
  return new Refusal(resultCodes.shareGone, '分享者已无权查看其中的内容，分享链接已失效');
}

export function isUsedUp({ visits, visit_limit }: Share): boolean {
  return visit_limit > 0 && visits >= visit_limit;
}

/** The same actor, who now reads what the link holds and nothing else. The gate has let them in. */
export function through<Someone extends Actor>(actor: Someone, share: Share): Someone {
  const proof = { shareKey: share.key, passwordVersion: share.password_version };
  return { ...actor, caller: { ...actor.caller, proof } };
}

/** The guest as one who downloads or saves. Refuses it where the link only shows its items. */
export function taking<Guest extends Actor>(guest: Guest, share: Share): Guest {
  requireUse(share, 'download');
  const { caller } = guest;
  return { ...guest, caller: { ...caller, proof: { ...caller.proof, takesContent: true } } };
}

/** Its maker's own uses don't count. */
export function countUse(
  { store, caller }: Actor,
  share: Share,
  use: 'visits' | 'downloads' | 'saves',
): void {
  if (caller.uin === share.maker) return;
  store.shares.countUse(share.id, use);
  const name = store.accounts.byUin(caller.uin)?.nickname ?? '匿名';
  store.shares.noteVisitor(share.id, use === 'visits' ? use : 'downloads', name);
}
