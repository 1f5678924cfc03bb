import { expect, it } from 'vitest';
import { openDrive } from './harness';

it('shows the drive with the user that was fetched ahead', async () => {
  const { client, page: window } = await openDrive();
  await window.getByText('mira').first().waitFor();
  expect(new URL(window.url()).hash).toBe('#/disk');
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
