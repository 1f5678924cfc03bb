/*
 * Runs `noticed` on a refused request of team 8, before and after that team is silenced.
 */
import { expect, it } from 'vitest';
import { resultCodes } from '@protocol/resultCodes';
import { failureText } from '../base/failureText';
import { keepQuietAbout, noticed } from './teamRefusals';

it('tells members that they may have lost their right, and nothing to whoever knows that they are out', async () => {
  const told = async () => {
    const refusal = { ret: resultCodes.folderGone, msg: '文件夹不存在或已被删除' };
    // `noticed` attaches its handler first, so the text is already changed when `failureText`
    // reads it.
    return noticed(Promise.reject(refusal), 8).catch(failureText);
  };
  expect(await told()).toBe('文件夹已被删除，或你已无权查看');
  keepQuietAbout(8);
  expect(await told()).toBe('');
  // The silenced team is module state and would outlast this test.
  keepQuietAbout(undefined);
});
