import { pause } from '@shared/base/pause';
import { inLine } from '@shared/requests/choose';
import { namespace as mailServices } from '@shared/requests/mailServices';
import { heldMailText, ownMailAddress, type Mail } from '@shared/requests/teamMailService';
import { tellFailure, zvToast } from '@shared/ui';

type End = 'sent' | 'held' | 'failed';

/** So many milliseconds after a mail has gone, the same one is only a second press of the button. */
const SECOND_PRESS = 1000;
let latest: { key: string; end: Promise<End> } | undefined;

/**
 * Mails a text with a link as it is once a change that is on its way has ended; `link` is how it stands in the
 * text. Tells how that went, and answers it, too. Who quits meanwhile waits for it.
 */
export function mailLink(
  space: 'PERSON' | 'ZYVO_TEAM',
  mail: Omit<Mail, 'sender'>,
  link: string,
  settledLink: () => Promise<string | undefined>,
): Promise<End> {
  // The link itself may have changed since the first press.
  const key = JSON.stringify({ ...mail, content: mail.content.replace(link, '') });
  if (latest?.key === key) return latest.end;
  const own = (latest = { key, end: send(space, mail, link, settledLink) });
  void own.end.then(async (end) => {
    if (end !== 'failed') await pause(SECOND_PRESS);
    if (latest === own) latest = undefined;
  });
  return own.end;
}

async function send(
  ...[space, mail, link, settledLink]: Parameters<typeof mailLink>
): Promise<End> {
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
