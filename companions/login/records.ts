import type { NetProxyData, TicketData } from '@protocol/frames/loginRecords';

export type { NetProxyData, TicketData };

export type LoginType = 'kesh' | 'tolli';

export interface Credentials {
  login_type: LoginType;
  account: string;
  password: string;
}

/** What the service answers to a sign-in; the tickets end together, at `expires` (Unix seconds). */
export interface Session extends TicketData {
  login_type: LoginType;
  account: string;
  uin: number;
  tolli_code?: string;
  nick_name: string;
  refresh_ticket: string;
  expires: number;
}

/** What the service needs to end a session. */
export type LeftSession = Pick<Session, 'uin' | 'refresh_ticket'>;

/** What it needs to go on with one. */
export type KnownSession = LeftSession & Partial<Session>;
