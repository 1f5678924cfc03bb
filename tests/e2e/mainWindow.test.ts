import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { fillDrive, itemNamed, openDrive } from './harness';

it('shows the drive with the user that was fetched ahead', async () => {
  const { client, page: window } = await openDrive();
  await window.getByText('mira').first().waitFor();
  await expect.poll(() => new URL(window.url()).hash).toBe('#/disk');
  await expect.poll(() => client.log()).toContain('FetchUserInfo get the cachedData');
});

it('keeps the user signed in, and the view, over a reload', async () => {
  const { page: window } = await openDrive();
  await window.getByText('mira').first().waitFor();
  await window.evaluate(() => (location.hash = '#/disk/recycle'));
  await window.reload();
  await window.getByText('mira').first().waitFor();
  expect(new URL(window.url()).hash).toBe('#/disk/recycle');
});

it('comes up by a refresh when the service was out of reach at first', async () => {
  const faults = new Faults();
  const { page: window } = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, { 'letter.txt': 'Dear Mira' }),
  });
  await itemNamed(window, 'letter.txt').waitFor();
  faults.plan('/command', { kind: 'cut' }, Infinity);
  await window.reload();
  await window.getByText('重试').waitFor();
  await window.locator('.zv-toast-close').click();

  faults.clear();
  await window.getByRole('button', { name: '刷新' }).first().click();
  await itemNamed(window, 'letter.txt').waitFor();
});
