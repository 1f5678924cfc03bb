/*
 * Holds two sample notes, one in rich text and one in Markdown, and stores a note through the
 * service's commands. What `addNote` gives back is a function and not the text, so a test can
 * change the note in between and then see what the service holds. The address of the picture is a
 * parameter because the rich text uses it twice, once in a wrapper and once inside a paragraph.
 */
import { NoteType } from '@service/notes/noteItems';
import type { TestUser } from '@service/testing';

/** A rich-text note with every format, exactly as the editor stores it. */
export const everyFormat = (picture: string) =>
  [
    '<h2>季度计划</h2>',
    '<p><strong>粗</strong><em>斜</em><u>下划线</u><s>删除</s>&nbsp;&nbsp;a&nbsp;&lt;b&gt;&amp;"</p>',
    '<p><span style="color: rgb(179, 18, 18); font-size: 24px;">大红</span>',
    '<strong style="background-color: rgb(255, 242, 133);"><em>标记</em></strong>',
    '<a href="https://example.com/?a=1&amp;b" rel="noopener noreferrer" target="_blank">链接</a>',
    '<a href="tel:10086" rel="noopener noreferrer" target="_blank">电话</a></p>',
    '<p><br></p><p><br></p>',
    '<p class="ql-align-center">居中</p><p class="ql-align-right ql-indent-1">靠右</p>',
    '<ol><li>一</li><li class="ql-indent-1">一之一</li></ol><ul><li>点</li><li><br></li></ul>',
    '<p><input type="checkbox" checked="true">已办<strong>要事</strong></p>',
    '<p class="ql-indent-1"><input type="checkbox">&nbsp;&nbsp;待办</p>',
    '<p><input type="checkbox"><br></p>',
    '<pre class="ql-syntax" spellcheck="false">if&nbsp;(a&nbsp;&lt;&nbsp;b)<br><br>',
    '&#9;&nbsp;go();<br><br></pre>',
    '<blockquote>引用</blockquote>',
    `<div class="ql-align-center"><div><div class="image-wrap"><img src="${picture}" alt=""></div></div></div>`,
    `<p>文字<img alt="示意图" src="${picture}"></p>`,
    '<table><tbody><tr><td>甲</td><td>乙</td></tr><tr><td>1</td><td>2</td></tr></tbody></table>',
    '<p><br></p>',
  ].join('');

/** As it is typed. */
export const EVERY_MARKDOWN = `# 发布清单 :tada:

> 引用里有 **粗体**、\`a < b\` 和 "引号"? It's [[Ctrl]] &amp; more[^1]

- [x] 冻结功能
- [ ] 通知客服

| 平台 | 状态 |
| ---- | ---- |
| 桌面 | 完成 |

\`\`\`python
def less(a, b):
    return a < b  # 比较
\`\`\`

行内 $a<b$ 与整行：

$$\\sum_{i=1}^n i = \\frac{n(n+1)}{2}$$

\`\`\`flow
st=>start: 开始:>https://example.com/
e=>end: 结束:>javascript:top.attacked=1
st(right)->e
\`\`\`

@startuml 类图
class 笔记
笔记 --> 分组
@enduml

[^1]: 脚注
`;

/** Adds a note and answers how to read its stored text. */
export async function addNote(
  user: TestUser,
  note_title: string,
  content: string,
  note_type: number = NoteType.richText,
): Promise<() => Promise<string | undefined>> {
  const isMarkdown = note_type === NoteType.markdown;
  // The two forms travel in different fields, and any type but Markdown goes as HTML. The id comes
  // from the service and is kept for reading the note back.
  const { note_id } = await user.command('NoteAdd', {
    note_type,
    note_title,
    ...(isMarkdown
      ? { item_markdown: { markdown_content: content } }
      : { item_htmltext: { note_html_content: content } }),
  });
  // Asks the service anew at each call. Markdown is looked for first, and since `??` passes over
  // only null and undefined, an emptied Markdown note reads as ''. Without an item the answer is
  // undefined.
  return async () => {
    const { item } = await user.command('NoteDetail', { note_id });
    return item?.item_markdown?.markdown_content ?? item?.item_htmltext?.note_html_content;
  };
}
