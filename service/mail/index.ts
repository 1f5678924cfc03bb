/*
 * Lists a user's mail contacts and sends mail for them. Sending checks the sender and receivers,
 * passes the mail to the outbox and only then records the contacts, so a refused or failed mail
 * leaves the address book as it was.
 */
import { resultCodes } from '@protocol';
import { isMailAddress } from '../outbox';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import { MailContacts } from './mailContacts';

const MOST_RECEIVERS = 100;
const LONGEST_PAGE = 1000;

/** Mail that users write. Their address book holds those to whom they have written. */
export function startMail(core: ServiceCore): ServicePart {
  const contacts = new MailContacts(core.store.database, () => core.now());
  return {
    commands: {
      // A count of 0 or none means a full page: 0 gives 1000, 5000 gives 1000 and 20 stays 20.
      KeshmailGetAddrList: ({ account }, { offset = 0, count }) => ({
        keshmail_addr_list: contacts
          .list(account.uin, offset, Math.min(count || LONGEST_PAGE, LONGEST_PAGE))
          .map((mail_addr) => ({ user_name: mail_addr.split('@')[0], mail_addr })),
      }),
    },

    slowCommands: {
      async KeshmailSendMail(context, request) {
        const { address, store } = context;
        const { uin } = context.account;
        const { from_user = '', to_user_list = [], subject = '', content: text = '' } = request;
        // Repeated addresses are dropped first, so they don't count towards the limit.
        const to = [...new Set(to_user_list)];
        if (!from_user.startsWith(`${uin}@`)) throw new Refusal(resultCodes.notAllowed);
        if (to.length === 0 || !to.every(isMailAddress)) {
          throw new Refusal(resultCodes.badMailAddress);
        }
        if (to.length > MOST_RECEIVERS) {
          throw new Refusal(resultCodes.badMailAddress, `收件人不能超过${MOST_RECEIVERS}个`);
        }
        // The service vouches for no domain but its own.
        const from = `${uin}@${new URL(address).hostname}`;
        const post = core.outbox.postFor(uin, to.length);
        // The log gets the cause, the user only a general refusal.
        await post.sendMail({ from, to, subject, text }).catch((error: Error) => {
          core.log(`A mail was not taken: ${error.message}`);
          throw new Refusal(resultCodes.mailNotSent);
        });
        const answer = { is_held: core.outbox.holdsMail };
        // The contacts and the kept answer go into one commit run, after the mail is accepted.
        await store.commits.run(() => {
          contacts.add(uin, to);
          context.keepAnswer(answer);
        });
        return answer;
      },
    },
  };
}
