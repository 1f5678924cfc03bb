/*
 * Pastes HTML that names two pictures by file addresses, along with RTF, into an editor in a
 * browser page. It compares the text, the type and bytes of each picture taken, and how often
 * `miss` was called.
 */
import { join } from 'node:path';
import { moduleInBrowser } from '@tests/moduleInBrowser';
import { expect, it } from 'vitest';

const page = moduleInBrowser('editor', join(import.meta.dirname, 'createQuill.ts'), {
  globals: { ZyvoJSBridge: { env: { settings: {} } } },
});

/**
 * The escaped brace must not close a group, and line breaks are no digits: 00ff10 is left, the
 * bytes 0, 255 and 16.
 */
const png =
  '{\\*\\shppict{\\pict{\\*\\picprop{\\sp{\\sv a\\}0}}}\\picw9\\pngblip\\bliptag-12\n00ff\r\n10}}';
/**
 * Digits in the inner group are not the picture's, so only 07 counts.
 */
const jpeg = '{\\*\\shppict{\\pict\\jpegblip{\\*\\blipuid 0123}\n07}}';
/**
 * Neither PNG nor JPEG, yet it keeps its place in the count.
 */
const drawing = '{\\pict\\emfblip 00}';
/**
 * Counted as a picture, it would make three for two images, and both would become signs.
 */
const secondForm = '{\\nonshppict{\\pict\\wmetafile8\n00}}';

// In the last row one picture stands against two images, so neither is matched; `miss` still comes
// once.
it.each([
  ['from the RTF', png + secondForm + jpeg, 'a[image/png 0,255,16]b[image/jpeg 7]', 0],
  ['as far as it can show them', png + drawing, 'a[image/png 0,255,16]b［图片］', 1],
  ['as signs where the RTF has others', png, 'a［图片］b［图片］', 1],
])('takes the pictures of an office text %s', async (_from, rtf, held, missed) => {
  const html = '<p>a<img src="file:///tmp/1.png">b<img src="file:///C:/2.jpg"></p>';
  const shown = await page().evaluate(`(async () => {
    const taken = [];
    let missed = 0;
    document.body.replaceChildren(document.createElement('div'));
    const quill = editor.createQuill(document.body.firstChild, {
      take: (picture) => 'http://a.test/' + (taken.push(picture) - 1),
      miss: () => (missed += 1),
    });
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', ${JSON.stringify(html)});
    clipboardData.setData('text/rtf', ${JSON.stringify(`{\\rtf1 ${rtf}}`)});
    quill.root.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
    const pictures = await Promise.all(
      taken.map(async (file) => '[' + file.type + ' ' + new Uint8Array(await file.arrayBuffer()) + ']'),
    );
    const signOf = ({ insert }) =>
      typeof insert === 'string' ? insert.trim() : pictures[insert.image.at(-1)];
    return [quill.getContents().ops.map(signOf).join(''), missed];
  })()`);
  expect(shown).toEqual([held, missed]);
});
