import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Page } from 'playwright-core';
import { startDesktop, type TestClient, type TestDesktop } from './harness';

let desktop: TestDesktop;
let client: TestClient;
let window: Page;

beforeAll(async () => {
  desktop = await startDesktop();
  client = await desktop.start();
  window = await client.window('app');
});
afterAll(() => desktop?.remove());

it('shows the drive with the user that was fetched ahead', async () => {
  await window.getByText('mira').first().waitFor();
  expect(new URL(window.url()).hash).toBe('#/disk');
  await expect.poll(() => client.log()).toContain('FetchUserInfo get the cachedData');
});

it('keeps the user signed in, and the view, over a reload', async () => {
  await window.evaluate(() => (location.hash = '#/disk/recycle'));
  await window.reload();
  await window.getByText('mira').first().waitFor();
  expect(new URL(window.url()).hash).toBe('#/disk/recycle');
});
