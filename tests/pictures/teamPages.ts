/*
 * Pictures the web pages for joining and creating a team, with one person who owns a team and
 * another who visits. Invitations come from the owner's commands, while the visitor's steps all
 * happen in one signed-in page.
 */
import { jumpAddress, startTestService } from '@service/testing';
import { addTeam } from '@service/teams/testing';
import { startWebBrowser } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames } from './sampleDesktops';

/** The pages of the service on which people make a team and join one. */
export async function takeTeamPages(take: Camera): Promise<void> {
  const service = await startTestService();
  const browser = await startWebBrowser(process.env, service.address);
  try {
    const [lin, ada] = await Promise.all([
      service.addUser('lin'),
      service.addUser(longNames.colleague),
    ]);
    const { head } = addTeam(service, longNames.team, ada!);
    // Asks the service for an invitation on every call. With `true` the page offers 申请加入, a
    // request to be approved; with `false` it offers 加入, which joins at once.
    const invite = async (need_review: boolean) => {
      const request = { invite_attr_info: { need_review } };
      return (await ada!.command('ZyvoTeamUserInvite', request, head)).invite_url!;
    };
    // Opened before lin is signed in, so it shows the invitation to a visitor without a session.
    await take(await browser.open(await invite(false)), 'team-invitation');

    const page = await browser.open(await jumpAddress(service, lin!, `${service.address}/disk`));
    await take(page, 'web-drive-empty');
    await page.goto(await invite(true));
    await take(page, 'team-invited');
    await page.getByRole('button', { name: '申请加入' }).click();
    await take(page, 'team-asked');
    // Asking has to come before joining: the pending request leaves lin outside the team, so the
    // second invitation can still be accepted.
    await page.goto(await invite(false));
    await page.getByRole('button', { name: '加入' }).click();
    await take(page, 'team-joined');

    await page.goto(`${service.address}/disk`);
    await page.getByText('创建团队').click();
    // The slash makes the name unacceptable. After the refusal only the name is replaced; the
    // phone number stays in the form.
    await page.getByLabel('团队名称').fill('研/发');
    await page.getByLabel('创建人手机').fill('13900000000');
    await page.getByRole('button', { name: '创建' }).click();
    await take(page, 'team-refused');
    await page.getByLabel('团队名称').fill('研发部');
    await page.getByRole('button', { name: '创建' }).click();
    await take(page, 'team-made');
  } finally {
    await browser.close();
    await service.remove();
  }
}
