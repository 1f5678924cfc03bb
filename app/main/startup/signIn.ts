import { setTimeout as delay } from 'node:timers/promises';
import { frontCodes } from '@protocol/frames/loginRecords';
import { logger } from '../common';
import { ipcInteraction, type SignInResult } from '../companions';
import type { NativeBridge } from '../nativeBridge';
import { Installation } from '../updater';
import type { ConnectingWindow } from './connectingWindow';
import type { LoginProblem } from './loginError';
import type { SigningInApplication } from './signingInApplication';
import type { StartTimes } from './startTimes';

const BETWEEN_TRIES = 2000;

interface SignInParts {
  nativeBridge: Pick<NativeBridge, 'login' | 'orderFront'>;
  connecting: ConnectingWindow;
  signingIn: SigningInApplication;
  times: StartTimes;
}

/**
 * Signs the user in with what the login program answers. Here, and nowhere else, a service that is away is
 * waited for.
 */
export async function signIn(first: Promise<SignInResult>, parts: SignInParts): Promise<void> {
  const { nativeBridge, connecting, signingIn, times } = parts;
  for (let answer = first; !signingIn.hasQuit;) {
    try {
      const tickets = await connecting.during(answer, () => findScreen(nativeBridge));
      logger.info(`the app sso login success cost ${Date.now() - times.mainStartTime}`);
      await connecting.during(nativeBridge.login(tickets));
      return;
    } catch (error) {
      const problem = error as LoginProblem;
      // A version whose own login program fails never gets any further.
      if (problem.from !== 'login') Installation.find()?.discountStart();
      if (!problem.mayTryAgain) throw error;
      await connecting.during(delay(BETWEEN_TRIES));
      if (!signingIn.hasQuit) answer = ipcInteraction.login();
    }
  }
}

async function findScreen(nativeBridge: SignInParts['nativeBridge']) {
  const front = (await nativeBridge.orderFront(0)) as { errcode?: number } | undefined;
  if (front?.errcode === frontCodes.coming) return 'coming';
  if (front?.errcode !== frontCodes.shown) return 'none';
  // Who ends the client here says nothing against its version.
  Installation.find()?.discountStart();
  return 'shown';
}
