import type { SignInProof } from '@protocol/frames/loginRecords';
import type { Cookies } from '@shell/api';

/** Who has signed in on a page of the service just now: it leaves that for the client. */
export async function signInOfPage(
  cookies: Cookies,
  serviceAddress: string,
): Promise<SignInProof | undefined> {
  const url = new URL('/account/refresh', serviceAddress).href;
  const [cookie] = await cookies.get({ url, name: 'zyvo_client' });
  const [, uin, refresh_ticket] = /^(\d+)\.([\w-]+)$/.exec(cookie?.value ?? '') ?? [];
  return refresh_ticket ? { uin: Number(uin), refresh_ticket } : undefined;
}
