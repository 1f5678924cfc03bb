import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { seedAccount } from '@service/seed';
import { TEST_PASSWORD } from '@service/testing';
import { startDesktop, type TestDesktop } from '../e2e/harness';

type Options = Parameters<typeof startDesktop>[0];

/** Names as long as people make them. Each area's data has some, so that its screens show whether they fit. */
export const longNames = {
  person: '欧阳若兰（用户体验与品牌视觉部）',
  colleague: 'Maximiliane-Featherstonehaugh-Cholmondeley',
  team: '华东区新品策划与用户体验研究联合工作组',
  group: '二〇一六届毕业十周年聚会的照片、视频和行程安排',
  note: '关于首页改版、搜索入口调整和新手引导的第三次评审会议记录',
  folder: '华东区秋季新品发布会筹备资料（含场地、物料与嘉宾名单）',
  document: '2026年第一季度产品设计总结与下一阶段工作计划（定稿，已合并各部门意见）.docx',
  workbook: '2026年度市场活动预算表（含差旅、物料与场地，第三次修订）.xlsx',
  archive: 'Quarterly_Product_Review_and_Launch_Preparation_final-v2_approved_by_marketing.zip',
  picture: '千岛湖骑行第二天清晨在观景台拍到的云海与日出（原图未裁剪）.jpg',
};

/** "mira" has a long name. */
export async function startSampleDesktop(options?: Options): Promise<TestDesktop> {
  const desktop = await startDesktop(options);
  desktop.service.store.database
    .prepare("UPDATE accounts SET nickname = ? WHERE name = 'mira'")
    .run(longNames.person);
  return desktop;
}

/** There is an account "lin", too, whose drive looks as if somebody had worked with it for some weeks. */
export async function startSeededDesktop(options?: Options): Promise<TestDesktop> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'pictures-'));
  await seedAccount(dataFolder, 'lin', TEST_PASSWORD, longNames.person);
  const desktop = await startDesktop({ ...options, dataFolder });
  const { accounts, files, folders, spaces } = desktop.service.store;
  const { uin } = accounts.byName('kesh', 'lin')!;
  const top = folders.byId(spaces.driveOf(uin).top_folder)!;
  folders.add(top, longNames.folder, uin);
  const work = folders.inFolder(top.id, '工作')!.id;
  files.rename(files.inFolder(work, '预算表.xlsx')!, longNames.workbook);
  files.rename(files.inFolder(work, '森林.jpg')!, longNames.picture);
  files.rename(files.inFolder(work, '素材打包.zip')!, longNames.archive);
  return desktop;
}
