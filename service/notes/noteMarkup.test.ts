import { expect, it } from 'vitest';
import { noteMarkup } from './noteMarkup';

it.each([
  [
    'inner items in lists of their own',
    2,
    '<ol><li>1</li><li class="ql-indent-2">i</li><li class="ql-indent-1">a</li><li>2</li></ol>',
    '<ol><li>1</li><ol><ol><li>i</li></ol><li>a</li></ol><li>2</li></ol>',
  ],
  [
    'a table with its links',
    2,
    '<table><tbody><tr><td><a rel="x" href="http://a.test/?b&amp;c=%22">go</a></td></tr></tbody></table>',
    '<table><tbody><tr><td><a href="http://a.test/?b&#38;c=%22">go</a></td></tr></tbody></table>',
  ],
  [
    'a picture of another site as a link',
    2,
    '<p><img src="https://a.test/b.png"><img src="http://a.test/notepic/c.png"></p>',
    '<p><a href="https://a.test/b.png">图片</a><img src="/notepic/c.png" alt="" /></p>',
  ],
  [
    'the same in Markdown',
    6,
    '![<i>cat](https://a.test/b.png)',
    '<p><a href="https://a.test/b.png">&#60;i&#62;cat</a></p>\n',
  ],
])('shows %s', (_what, type, content, shown) => {
  expect(noteMarkup(type, content)).toBe(shown);
});
