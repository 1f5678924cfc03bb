/*
 * Runs the real filters in a browser page, since they need its parser and its DOM, and compares
 * the strings they answer. Most tests are tables of input and expected output. The one for running
 * code also puts the cleaned markup into the page, to see whether anything in it takes effect.
 */
import { join } from 'node:path';
import { moduleInBrowser } from '@tests/moduleInBrowser';
import { expect, it } from 'vitest';

/**
 * The gateway set here is the host expected in the picture address of the https test below.
 */
const page = moduleInBrowser('filters', join(import.meta.dirname, 'index.ts'), {
  globals: { ZyvoJSBridge: { env: { settings: { imageGateway: 'gate.test' } } } },
});

/**
 * The arguments travel as JSON inside the evaluated expression, so only values that JSON can hold
 * may be passed.
 */
function filter(name: 'cleanString' | 'HtmlToSafe' | 'HtmlToText', ...args: unknown[]) {
  return page().evaluate<string>(`filters.${name}(...${JSON.stringify(args)})`);
}

it.each([
  ['<o:p class="x">字</o:p><!-- x --><basefont><form>表</form>&nbsp;&nbsp;', '字表'],
  ['<noframes>x</noframes><style>p{}</style><title>t</title>', '<noframes>x</noframes>'],
  [
    '<p class="a zvimage ql-indent-1" id="x" lang="zh">a</p>',
    '<p class="zvimage ql-indent-1">a</p>',
  ],
  [
    '<p class="a" title="">a</p><div></div><b id="musicFlash1">b</b>',
    '<p title="">a</p><br><b id="musicFlash1">b</b>',
  ],
  [
    '<p style="overflow-y: auto; color: red; mso-x: 1; line-height: 2">a</p>',
    '<p style="color:red">a</p>',
  ],
  ['<p style="background: red">a</p>', '<p>a</p>'],
  [
    '<p style=\'background: url("http://a.test/;x") red\'>a</p>',
    '<p style="background:url(http://a.test/;x) red;background-color:transparent">a</p>',
  ],
  [
    '<img src="file:///a.png"><img class="zvimage" src="http://a.test/b.png">a',
    '<img class="zvimage" src="http://a.test/b.png">a',
  ],
  [
    '<p style="display:none">x</p><input type="text"><input type="checkbox" checked="true">a',
    '<input type="checkbox" checked="true">a',
  ],
])('cleans %s', async (given, cleaned) => {
  expect(await filter('cleanString', given)).toBe(cleaned);
});

// The same text is cleaned under both rules in turn. The third call finds the first result still
// kept, and must not get that of the second.
it('remembers a result for its rule only', async () => {
  const text = '<p style="line-height:2">a</p><button style="display:none">b</button>';
  expect(await filter('cleanString', text)).toBe('<p>a</p>');
  // Line heights and hidden elements go only from whole texts, so here the markup comes back
  // unchanged.
  expect(await filter('cleanString', text, false)).toBe(text);
  expect(await filter('cleanString', text)).toBe('<p>a</p>');
});

// Each sample would set top.attacked if its code ran, which the last check looks for.
it.each([
  '<img src="x" onerror="top.attacked=1">',
  '<img src=x onerror\n=top.attacked=1>',
  '<a href=" java&#x09;script:top.attacked=1">a</a>',
  '<object data="data:text/html,<script>top.attacked=1</script>"></object>',
  '<embed src="javascript:top.attacked=1"><iframe srcdoc="<script>top.attacked=1</script>"></iframe>',
  '<svg><a xlink:href="javascript:top.attacked=1"><animate onbegin="top.attacked=1"/></a></svg>',
  '<math><mtext></form><form><mglyph><style></math><img src onerror=top.attacked=1>',
  '<noscript><p title="</noscript><img src=x onerror=top.attacked=1>"></noscript>',
  '<button formaction="javascript:top.attacked=1">a</button>',
])('lets nothing through that runs: %s', async (attack) => {
  for (const name of ['cleanString', 'HtmlToSafe'] as const) {
    const html = await filter(name, attack);
    // The word may remain as plain text between tags, but not inside a tag.
    expect(html, name).not.toMatch(/<[^>]*(attacked|script:)|<(script|object|embed|iframe)/);
    const run = `document.body.innerHTML = ${JSON.stringify(html)}`;
    // Handlers and addresses can only take effect once the markup stands in a live document.
    await page().evaluate(run);
  }
  expect(await page().evaluate('window.attacked')).toBeUndefined();
});

// Removing the position makes the browser write the style anew, hence "color: red;" with a space
// and a semicolon. The picture that already has https keeps its address.
it('shows pictures over https and nothing over the page', async () => {
  const stored =
    '<p style="position: fixed; color: red">a</p><img src="http://a.example/b"><img src="https://a.example/c">';
  expect(await filter('HtmlToSafe', stored)).toBe(
    '<p style="color: red;">a</p><img src="https://gate.test/mv_tls_gate=a.example/b"><img src="https://a.example/c">',
  );
});

// The rows cover line breaks, blank paragraphs, character references and unseen parts. "&amp;lt;"
// must become "&lt;" and not "<", as references are decoded once.
it.each([
  ['a<br>b', 'a\nb'],
  ['<p> </p><p>标题 </p><ul><li>x</li><li>y</li></ul>', '标题\n\nx\ny'],
  ['&amp;lt; &alpha; &#20013;&#x6587; &yuml;&euro;', '&lt; &alpha; 中文 ÿ€'],
  ['<style>p{}</style>a<!-- x -->\nb', 'a b'],
])('reads the text of %s', async (html, text) => {
  expect(await filter('HtmlToText', html)).toBe(text);
});
