import { resultCodes, wayOn, type WayOn } from '@protocol/resultCodes';
import { failureText } from '../base/failureText';
import { zvToast, type ToastOptions } from './dialogs';

/** Takes the user to where they can do something about a failure. */
export interface Lead {
  name: string;
  go: () => void;
  /** It opens beside the message, as soon as the user is free for it. */
  opensItself?: true;
  /** Calls back once the user has got there, whichever way they took. */
  onArrival?: (tell: () => void) => void;
}

/** `teamUin`: where a team that needn't be shown has refused something. */
export type Leads = Record<WayOn, (teamUin?: number) => Lead | undefined>;

let leads: Partial<Leads> = {};

/** The main window leads everywhere, unless the user is there; the others only say what has happened. */
export function provideLeads(all: Leads): void {
  leads = all;
}

export function leadOf(failure: unknown, teamUin?: number): Lead | undefined {
  const way = wayOn((Object(failure) as { ret?: number }).ret ?? 0);
  return way && leads[way]?.(teamUin);
}

/** The way on from the full space that is shown. */
export function leadOfFullSpace(): Lead | undefined {
  const { noSpaceLeft, teamSpaceFull } = resultCodes;
  return leadOf({ ret: noSpaceLeft }) ?? leadOf({ ret: teamSpaceFull });
}

/** Says why something failed, and offers the way on, if there is one. */
export function tellFailure(failure: unknown, fallback?: string): void {
  tellOfFailure(failure, failureText(failure, fallback));
}

/**
 * The same in a text of its own, to be read for so long. For `teamUin` see `Leads`. Answers how to take it back: what
 * waits for the user may end.
 */
export function tellOfFailure(
  failure: unknown,
  message: string,
  { duration, teamUin }: { duration?: number; teamUin?: number } = {},
): () => void {
  // The user may know already.
  if (!message || !failureText(failure)) return () => {};
  const lead = leadOf(failure, teamUin);
  if (lead && !lead.opensItself) {
    zvToast.error(leading(lead, message));
    return endLast;
  }
  lead?.go();
  zvToast.error(duration ? { message, duration } : message);
  return () => {};
}

let endLast = () => {};

/** It waits for the user, who needs no second one, while `owner` lasts: what it leads to ends with that. */
export function leading(lead: Lead, message: string, owner?: Promise<void>): ToastOptions {
  const { name, go, onArrival } = lead;
  endLast();
  const until = new Promise<void>((resolve) => (endLast = resolve));
  onArrival?.(endLast);
  void owner?.then(endLast);
  return { message, actionText: name, actionClick: go, until };
}

/** The way on as the link of a dialog that tells of the failure. */
export function linkOn(failure: unknown): { linkText?: string; link?: () => void } {
  const lead = leadOf(failure);
  return lead ? { linkText: lead.name, link: lead.go } : {};
}
