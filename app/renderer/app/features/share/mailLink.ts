import { inLine } from '@shared/requests/choose';
import { namespace as mailServices } from '@shared/requests/mailServices';
import { heldMailText, ownMailAddress, type Mail } from '@shared/requests/teamMailService';
import { tellFailure, zvToast } from '@shared/ui';

/**
 * Mails a text with a link as it is once a change that is on its way has ended; `link` is how it stands in the
 * text. Tells how that went, and answers it, too. Who quits meanwhile waits for it.
 */
export async function mailLink(
  space: 'PERSON' | 'ZYVO_TEAM',
  mail: Omit<Mail, 'sender'>,
  link: string,
  settledLink: () => Promise<string | undefined>,
): Promise<'sent' | 'held' | 'failed'> {
  try {
    return await inLine('mail', async () => {
      const settled = await settledLink();
      if (!settled) return 'failed';
      const content = mail.content.replace(link, () => settled);
      const whole = { ...mail, content, sender: ownMailAddress() };
      const { is_held } = await mailServices(space).sendMail(whole);
      if (is_held) zvToast.warn(heldMailText());
      else zvToast.ok('发送成功');
      return is_held ? 'held' : 'sent';
    });
  } catch (error) {
    tellFailure(error, '发送失败');
    return 'failed';
  }
}
