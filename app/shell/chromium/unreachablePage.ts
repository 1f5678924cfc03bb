import { textFont } from '@base/textFont';
import type { PageFile } from './pageFiles';

/** Stands in for a page of the web that could not be fetched. Its link asks for that page again. */
export const unreachablePage: PageFile = {
  status: 504,
  headers: {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
    'cache-control': 'no-store',
  },
  body: Buffer.from(`<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>加载失败</title>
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
<h1>加载失败</h1>
<p>请检查网络后重试</p>
<a href="">重新加载</a>
</html>
`),
};
