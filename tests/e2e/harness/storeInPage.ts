import type { Page } from 'playwright-core';

/** For states of the main window to which no road of the user leads at will. */

const STORE = "document.querySelector('#app').__vue_app__.config.globalProperties.$store";

export async function commitInPage(page: Page, mutation: string): Promise<void> {
  await page.evaluate(`${STORE}.commit(${JSON.stringify(mutation)})`);
}

export async function dispatchInPage(page: Page, action: string, payload: object): Promise<void> {
  await page.evaluate(`${STORE}.dispatch(${JSON.stringify(action)}, ${JSON.stringify(payload)})`);
}

/** The user's teams are nearly full, and their plans have ended: those of the local service never do. */
export async function endTeamPlans(page: Page, expiredDays: number): Promise<void> {
  await page.evaluate(`{
    const expired_time = Date.now() - ${expiredDays} * 24 * 60 * 60 * 1000 + 60_000;
    const records = ${STORE}.state.team.teamList.map(({ record }) => {
      const total_space = record.team_data.total_space;
      const used_space = 0.95 * total_space;
      return { ...record, team_data: { ...record.team_data, total_space, used_space, expired_time } };
    });
    ${STORE}.dispatch('team/initTeam', records);
  }`);
}
