import { pageSetting } from '../base/pageSetting';
import { serviceAddress } from '../base/serviceAddress';
import { account } from './account';
import { BaseService } from './baseService';

export interface Mail {
  subject: string;
  content: string;
  sender: string;
  receivers: string[];
}

/** What the user is told of mail that the service can't send. */
export const heldMailText = (where = '') =>
  `还没有设置邮件服务器，邮件未寄出，请${where}复制链接发给对方`;

/** Mail that the service sends in the user's name. */
export class TeamMailService extends BaseService {
  fetchAddrList({ offset = 0, count = 100 }: { offset?: number; count?: number } = {}) {
    return this.send('KeshmailGetAddrList', { offset, count });
  }

  sendMail({ subject, content, sender, receivers }: Mail) {
    return this.send('KeshmailSendMail', {
      text_type: 'text',
      subject,
      content,
      from_user: sender,
      to_user_list: receivers,
    });
  }
}

/** The signed-in account's mail address. */
export function ownMailAddress(): string {
  const domain = pageSetting('mailDomain') || new URL(serviceAddress('/')).hostname;
  return `${account.getUin()}@${domain}`;
}
