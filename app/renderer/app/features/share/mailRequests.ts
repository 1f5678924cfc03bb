/*
 * Reads the mail address book and sends plain text mails, both as named requests through the
 * bridge; the sender's address is put together here from the account number and a domain.
 */
import type { MailAddr } from '@protocol';
import { pageSetting } from '@shared/base/pageSetting';
import { serviceAddress } from '@shared/base/serviceAddress';
import { bridge } from '@shared/bridge';
import { account } from '@shared/requests/account';

export async function fetchAddressBook(): Promise<MailAddr[]> {
  const data = { offset: 0, count: 100 };
  const answer = await bridge().relq.invoke({ name: 'KeshmailGetAddrList', data });
  return answer.keshmail_addr_list ?? [];
}

export function sendMail(mail: { subject: string; content: string; to_user_list: string[] }) {
  // An empty setting falls through to the host name of the service's own address.
  const domain = pageSetting('mailDomain') || new URL(serviceAddress('/')).hostname;
  const data = { text_type: 'text', from_user: `${account.getUin()}@${domain}`, ...mail };
  return bridge().relq.invoke({ name: 'KeshmailSendMail', data });
}
