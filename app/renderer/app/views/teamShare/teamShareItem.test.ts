// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { resultCodes } from '@protocol/resultCodes';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import TeamShareItem from './TeamShareItem.vue';

/**
 * In seconds, as remain_time is: 9 * DAY is 777600 and has to read as 9 days.
 */
const DAY = 24 * 60 * 60;

// The name "plans" and the message run together because text() joins them. In the second row nine
// days are left, yet the result outweighs them and the link counts as lost.
it.each([
  ['holds', resultCodes.done, 9 * DAY, 'plans剩余9天'],
  ['has lost its items', resultCodes.sharedItemsGone, 9 * DAY, 'plans文件已被删除，分享链接已失效'],
  ['has expired', resultCodes.shareExpired, 0, 'plans已失效链接已过期，分享链接已失效'],
])(
  'says of a link that %s how long it holds, or why it does not',
  (_, result, remain_time, text) => {
    const shareNode = new ShareLinkNode({ share_name: 'plans', result, remain_time });
    const item = mount(TeamShareItem, { props: { shareNode } });
    expect(item.find('.team-link-text').text()).toBe(text);
  },
);
