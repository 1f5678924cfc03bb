/*
 * Builds the help page: fixed pairs of question and answer become headed paragraphs, followed by a
 * link for leaving a message and, if the query gives one, the client's version.
 */
import { showPage } from './layout';
import type { Visit } from './visit';
import { html, join } from './html';

const answers = [
  [
    '视频无法播放',
    '播放器支持 MP4、WebM 等常见格式。其他格式的视频请下载后用本机的播放器观看；网络不稳定时请稍后重试。',
  ],
  ['上传或下载中断', '网络恢复后，任务会自动接着传输。失败的任务可以在任务列表中点击“重试”。'],
  ['误删了文件', '删除的文件会先进入回收站，在有效期内都可以还原。'],
];

/** `GET /support`: answers to what people ask most, for the client whose version is named. */
export function showSupport(visit: Visit): void {
  const { searchParams } = visit.url;
  // An empty `version=` still counts as given, so `clientVersion` isn't tried and the version line
  // is left out.
  const version = searchParams.get('version') ?? searchParams.get('clientVersion');
  const list = answers.map(
    ([question, answer]) =>
      html`<h2>${question}</h2>
        <p>${answer}</p>`,
  );
  showPage(
    visit,
    '帮助与反馈',
    html`<h1>帮助与反馈</h1>
      ${join(list)}
      <p class="quiet block">没有找到答案？<a href="/feedback.html">给我们留言</a></p>
      ${version ? html`<p class="quiet">客户端版本 ${version}</p>` : ''}`,
  );
}
