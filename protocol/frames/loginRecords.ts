/** What the login program hands over when the user has signed in. */
export interface SignInData extends TicketData {
  login_type: 'kesh' | 'tolli';
  /** The name under which the user signs in. */
  account?: string;
  uin: number | string;
  /** Only of a Tolli account. */
  tolli_code?: string;
}

export interface TicketData {
  st: string;
  stkey: string;
  web_st: string;
}

/** After the first tickets: somebody else may have signed in. */
export interface FreshTicketData extends TicketData {
  uin?: number | string;
}

/** Data of `REFRESH_TOKEN` when the user has signed in on a page of the service. */
export interface SignInProof {
  uin: number;
  refresh_ticket: string;
}

export interface NetProxyData {
  proxy_type: 'http' | 'none';
  url: string;
  net_port: number | string;
  user: string;
  password: string;
}

export interface LoginFailure {
  /** "ipc": the user closed the login window. "login": the login program failed. */
  from: 'ipc' | 'login';
  /** A text for the user; absent when they ended the sign-in themselves. */
  error?: string;
  /** No answer came from the service. */
  mayTryAgain?: boolean;
}

/** `errcode` of the response to `REFRESH_TOKEN` when no fresh tickets will follow. */
export const refreshFailures = { refused: 1, unreachable: 2 } as const;

/** `errcode` of the response to `REQUEST_ORDER_FRONT`: what there is of the login program's window. */
export const frontCodes = { shown: 0, none: 1, coming: 2 } as const;
