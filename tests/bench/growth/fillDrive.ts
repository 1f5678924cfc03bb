/*
 * Fills the drive of one account on a test service, so that drives of different sizes can be
 * compared. Folders, files, document texts and deleted files go in within one transaction, while
 * most indexes of the file table are dropped; the indexes and the search index follow once the
 * rows are there. The service is closed before the function returns, so the caller gets a data
 * folder that nothing here is still writing to.
 */
import { startTestService } from '../../../service/testing';

/** As many files have them in a small drive as in a large one. */
export const RARE = { name: '独角兽', text: '麒麟' };
export const COMMON = '合同';

const FILES_OF_FOLDER = 17;
const FILES_OF_DELETED = 20;
const RARE_FILES = 40;
const kinds = ['jpg', 'docx', 'jpg', 'zip', 'js', 'mp3', 'json', 'bin', 'html', 'log'];
const stems = [
  COMMON,
  'Holiday',
  '会议记录（草稿）',
  'invoice',
  'Résumé',
  '季度报告',
  'scan',
  '预算',
];
const words =
  '项目 进度 需要 客户 确认 付款 the quick report about sales in spring and autumn'.split(' ');

/** The drive of the account "busy", which has been there for a while: its documents and pictures are read. */
export async function fillDrive(files: number) {
  const service = await startTestService();
  const { store, dataFolder, address } = service;
  const { database } = store;
  const user = await service.addUser('busy');
  database.exec('UPDATE accounts SET total_space = 1e15');
  // Made again when all is there: that takes a fifth of the time.
  const indexes = database
    .prepare<[], { name: string; sql: string }>(
      `SELECT name, sql FROM sqlite_schema WHERE type = 'index' AND tbl_name = 'files'
         AND name != 'files_of_content' AND sql IS NOT NULL`,
    )
    .all();
  for (const { name } of indexes) database.exec(`DROP INDEX ${name}`);

  store.transaction(() => {
    const folders = [store.folders.byKey(user.mainFolder)!];
    // A folder's parent is the one at a fortieth of its own place: 1 to 39 go into the main
    // folder, 40 to 79 into folder 1. The tree thus grows deeper slowly as the drive grows.
    while (folders.length < files / FILES_OF_FOLDER) {
      const above = folders[Math.floor(folders.length / 40)]!;
      folders.push(store.folders.add(above, `文件夹 ${folders.length}`));
    }
    // With 10,000 files the step is 250, so 1, 251, 501 and so on up to 9751 are rare: 40 in all.
    // Each of these ends in 1, which makes it a docx, so the rare text is saved as well as the
    // rare name. Below 80 files no number matches.
    const isRare = (number: number) => number % Math.floor(files / RARE_FILES) === 1;
    for (let number = 0; number < files; number += 1) {
      const kind = kinds[number % kinds.length]!;
      const rare = isRare(number) ? RARE.name : '';
      const name = `${stems[number % stems.length]}${rare} ${number}.${kind}`;
      const file = service.addFile(folders[number % folders.length]!.key, name, number + 1);
      if (kind !== 'docx') continue;
      const text = Array.from({ length: 40 }, (_, place) => words[(number * place) % words.length]);
      store.search.saveText(file.sha, `${text.join(' ')} ${isRare(number) ? RARE.text : number}`);
    }
    const top = folders[0]!;
    // These come on top of the files asked for: 10,000 bring another 500.
    for (let number = 0; number < files / FILES_OF_DELETED; number += 1) {
      store.recycleBin.putFile(service.addFile(top.key, `deleted ${number}.log`), 1e9);
    }
    database.exec("UPDATE picture_words SET text = '', tags = ''");
  });
  for (const { sql } of indexes) database.exec(sql);
  await store.commits.inSlices(store.search.index.update());
  await service.close();
  return { dataFolder, address };
}
