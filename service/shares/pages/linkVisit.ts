import { resultCodes } from '@protocol';
import type { Actor } from '../../commands/command';
import { cookiesNamed } from '../../http/cookies';
import { networkOf } from '../../http/networkOf';
import { ownProof } from '../../http/ownProof';
import { browserCaller } from '../../site/browserCaller';
import { setCookie } from '../../site/webSignIn';
import { Refusal } from '../../refusal';
import { sendOn, type Visit } from '../../site/visit';
import type { Share } from '../../store/shares';
import { isSame } from '../../transfer/accessKeys';
import { CONTENT } from '../../viewer';
import { ADMITTED_FOR, NOBODY, through, type ShareGate } from '../shareGate';
import { sharePath } from '../shareItem';
import { showDownload, showPasswordForm } from './linkNotices';

const PASS_COOKIE = 'zyvo_share';

/** A request of somebody who was let into a link. */
export interface LinkVisit extends Visit {
  share: Share;
  guest: Actor;
}

/** Nothing when the request is answered already: by the password's form, or by sending it on. */
export async function letIn(visit: Visit, gate: ShareGate): Promise<LinkVisit | undefined> {
  const { core, request, response, url, form } = visit;
  const { store, rights } = core;
  const share = gate.find(visit.key);
  const caller = browserCaller(core, request) ?? { uin: NOBODY, session: '', proof: {} };
  const guest = through({ store, rights, caller }, share);
  // What the account knows is behind its independent password, too.
  const uin = caller.proof.isLocked ? NOBODY : caller.uin;
  const pass = ownProof(gate.passwords.passOf(share), request);
  const [shown] = cookiesNamed(request, PASS_COOKIE);
  const isBack = isSame(shown, pass);
  const isPicture = request.headers.accept?.startsWith('image/');
  // Who puts the link into a note, as a picture, would learn from its visitors who reads that, and when.
  if (isPicture && !(isBack && url.searchParams.has('picture'))) {
    throw new Refusal(resultCodes.shareGone);
  }
  const password = form.get('pwd') ?? url.searchParams.get('pwd');
  const isForFile = ['download', 'picture', CONTENT].some((wish) => url.searchParams.has(wish));

  if (!isBack && !gate.knows(share, uin)) {
    // A page in the place of a file would count as the whole download. With 428, browsers keep what they
    // have of it, and go on once the password is given.
    const status = isForFile ? 428 : 200;
    if (!password) return void showPasswordForm(visit, share, { status, text: '' });
    try {
      gate.checkPassword(share, { uin, network: networkOf(request) }, password.trim());
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const status = error.code === resultCodes.tooManyTries ? 429 : 403;
      return void showPasswordForm(visit, share, { status, text: error.message });
    }
  }
  await store.commits.run(() => {
    if (!isBack) gate.admit(guest, share);
    else if (uin !== NOBODY) store.shares.admit(share, uin);
  });
  if (!isBack) {
    const cookie = `${PASS_COOKIE}=${pass}; Max-Age=${ADMITTED_FOR / 1000}`;
    setCookie(core, response, cookie, sharePath(share));
  }
  if (password === null) return { ...visit, share, guest };
  url.searchParams.delete('pwd');
  const address = url.pathname + url.search;
  return void (isForFile && form.has('pwd') ? showDownload : sendOn)(visit, address);
}
