/*
 * Serves the fixed texts: agreement, privacy, the rules for space, and advice for old browsers.
 * Each text is a list of sections that `markupOf` turns into headings and paragraphs, shown either
 * as a page of its own or, for the announcement, as a panel that tells the window around it when
 * the reader reaches the end.
 */
import { RECYCLE_BIN_DAYS } from '../commands/limits';
import { DELAY_DAYS } from '../store/accountStates';
import { html, join, type Markup } from './html';
import { showOutcome, showPage, showPanel } from './layout';
import { sendOn, type Routes, type Visit } from './visit';

/**
 * Shown in the order of the list.
 */
type Sections = [heading: string, text: string][];

/**
 * Used twice, by the page of rules and by the announcement, so a change shows in both.
 */
const spaceRules: Sections = [
  ['空间的计算', '云盘、保险箱和回收站中的文件都计入存储空间。空间已满时无法上传新的文件。'],
  [
    '清理期',
    '已用空间超出容量的账号会进入清理期。期间可以查看、下载和删除文件，但不能上传、新建文档或分享。',
  ],
  [
    '账号冻结',
    `清理期结束时仍然超额的账号将被冻结，文件无法查看和下载。冻结后可以申请一次延期，为期${DELAY_DAYS}天。`,
  ],
  ['恢复使用', '删除文件并清空回收站，使已用空间回到容量以内，账号会立即恢复正常。'],
  ['账号重置', '冻结后长期未处理的账号可能被重置，云盘和保险箱中的文件将被清理且无法找回。'],
];

const agreement: Sections = [
  ['服务内容', 'Zyvo为你保存文件和笔记，并让你在自己的各台设备上使用它们，或把它们分享给他人。'],
  [
    '你的账号',
    '请妥善保管账号密码、独立密码和保险箱密码。通过你的账号进行的操作视为你本人的操作。',
  ],
  [
    '你的内容',
    '你保存的内容归你所有。请勿保存或分享违法的、侵犯他人权利的内容；对处理结果有异议时可以申诉。',
  ],
  [
    '删除与超额',
    `删除的文件在回收站中保留${RECYCLE_BIN_DAYS}天。超出存储空间的账号按照账号冻结与数据清理规则处理。`,
  ],
];

/**
 * Makes promises about passwords, cookies and stored data, so it has to change along with what the
 * service keeps.
 */
const privacy: Sections = [
  ['我们保存什么', '你的账号名称和昵称、你上传的内容、最近的操作记录，以及你提交的反馈和申诉。'],
  ['密码', '密码只以无法还原的形式保存，服务的运营者也无法读取。'],
  ['Cookie', '网页只使用保持登录和下载文件所必需的Cookie。'],
  ['谁能看到', '其他用户只能看到你分享给他们的内容。数据保存在运营者运行本服务的机器上。'],
];

/**
 * The observer reports once at the start, too, so a text that fits without scrolling sends the
 * message at once. It goes on observing: scrolling away and back sends it again.
 */
const TELL_END = `new IntersectionObserver(([end]) => {
  if (end.isIntersecting) parent.postMessage('announcement_end', '*');
}).observe(document.querySelector('main > :last-child'));`;

function showBrowserAdvice(visit: Visit): void {
  const next = html`<p class="quiet">
    当前浏览器的版本较旧，部分功能无法使用。请升级到最新版本，或改用<a href="/update/">Zyvo客户端</a
    >。
  </p>`;
  showOutcome(visit, { status: 200, mark: 'alert', text: '请升级浏览器', next });
}

/** The texts that the client links to. */
export const documentRoutes: Routes = {
  'GET /xy.html': article('Zyvo服务协议', agreement),
  'GET /privacy.html': article('隐私政策', privacy),
  'GET /product/zyvo.html': article('账号冻结与数据清理规则', spaceRules),
  'GET /browser': showBrowserAdvice,
  'GET /browser.html': showBrowserAdvice,
  'GET /download.html': (visit) => sendOn(visit, '/update/'),
  'GET /2019-announcement-1.html': (visit) =>
    showPanel(visit, '关于超额存储管理规则', markupOf(spaceRules), { script: TELL_END }),
};

/**
 * Runs once per text when the routes are set up. What it returns is the handler that builds the
 * markup for each visit.
 */
function article(title: string, sections: Sections) {
  return (visit: Visit) =>
    showPage(
      visit,
      title,
      html`<h1>${title}</h1>
        ${markupOf(sections)}`,
    );
}

function markupOf(sections: Sections): Markup {
  return join(
    sections.map(
      ([heading, text]) =>
        html`<h2>${heading}</h2>
          <p>${text}</p>`,
    ),
  );
}
