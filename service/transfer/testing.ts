import { createHash } from 'node:crypto';
import { afterAll, beforeAll } from 'vitest';
import type { DiskFileUploadMsgRsp } from '@protocol';
import { post, startTestService, type TestService, type TestUser } from '../testing';

/** The importing test file has a service of its own, with two people and this time. */
export let service: TestService;
export let mira: TestUser;
export let ben: TestUser;
export const clock = { now: Date.now() };

beforeAll(async () => {
  service = await startTestService({ now: () => clock.now });
  [mira, ben] = await Promise.all([service.addUser('mira'), service.addUser('ben')]);
});

afterAll(() => service.remove());

export const sha1 = (content: Buffer) => createHash('sha1').update(content).digest('hex');

interface BlockAnswer {
  processed: number;
  retcode: number;
  /** What its sender is told of a whole file. */
  file?: DiskFileUploadMsgRsp;
}

export async function sendBlock(
  { tickets }: TestUser,
  checkKey: string | undefined,
  offset: number,
  block: Buffer,
) {
  const query = `check_key=${checkKey}&uin=${tickets.uin}&offset=${offset}`;
  const { status, body } = await post(`${service.address}/upload?${query}`, block, {});
  return { status, ...(JSON.parse(body.toString()) as BlockAnswer) };
}
