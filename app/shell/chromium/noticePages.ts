import { textFont } from '@base/textFont';
import type { PageFile } from './pageFiles';

/** Stands in for a page of the web that could not be fetched. */
export const unreachablePage = noticePage('加载失败', '请检查网络后重试');

/** Stands in for a page that crashes again and again. */
export const crashedPage = noticePage('页面已停止运行', '页面多次意外关闭，请稍后重试');

/** Its link asks again for the page in whose place it is. As in that one, Esc closes the dialog that frames it. */
function noticePage(title: string, text: string): PageFile {
  const markup = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>${title}</title>
<style>
  :root { color-scheme: light; }
  body { display: flex; flex-direction: column; align-items: center; justify-content: center; min-height: 100vh;
    margin: 0; background: #fff; color: #626b79; user-select: none; cursor: default;
    font: 14px/20px ${textFont}; }
  h1 { margin: 0 0 4px; color: #1d2129; font-size: 15px; font-weight: 600; }
  p { margin: 0 0 16px; }
  a { padding: 7px 16px; border: 1px solid #e5e8ef; border-radius: 8px; color: #1d2129; text-decoration: none; }
  a:hover { background: #f5f7fa; }
  a:focus-visible { outline: 2px solid #245eeb; outline-offset: 2px; }
</style>
<h1>${title}</h1>
<p>${text}</p>
<a href="">重新加载</a>
<script>
  onkeydown = ({ key, repeat }) => key === 'Escape' && !repeat && parent.postMessage({ action: 'close' }, '*');
</script>
</html>
`;
  return {
    status: 504,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy':
        "default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'",
      'cache-control': 'no-store',
    },
    body: Buffer.from(markup),
  };
}
