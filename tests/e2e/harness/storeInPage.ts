import type { Page } from 'playwright-core';

/** For states of the main window to which no road of the user leads at will. */

const STORE = "document.querySelector('#app').__vue_app__.config.globalProperties.$store";

export async function commitInPage(page: Page, mutation: string): Promise<void> {
  await page.evaluate(`${STORE}.commit(${JSON.stringify(mutation)})`);
}

export async function dispatchInPage(page: Page, action: string, payload: object): Promise<void> {
  await page.evaluate(`${STORE}.dispatch(${JSON.stringify(action)}, ${JSON.stringify(payload)})`);
}

/** A nearly full team that the user has made, as "林经理". */
export async function enterMadeUpTeam(page: Page, expiredDays: number): Promise<void> {
  await page.evaluate(`{
    const member = {
      getUin: () => ZyvoJSBridge.loginInfo.uin,
      getName: () => '林经理',
      getLogo: () => '',
      isCreater: () => true,
    };
    ${STORE}.state.team.curTeamNode = {
      getId: () => '1',
      getTeamUin: () => 1,
      getName: () => '产品设计部',
      hasTeamAuth: () => true,
      getNearExpiredDay: () => 0,
      getExpiredDay: () => ${expiredDays},
      getTeamData: () => ({ used_space: 95 * 2 ** 30, total_space: 100 * 2 ** 30 }),
      getMember: () => member,
    };
    ${STORE}.commit('control/switchDiskMode', 'team');
  }`);
}
