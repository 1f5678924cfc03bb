/*
 * Holds the stylesheet of the document pages as one string, which starts with the common rules so
 * that rules of equal weight here override them. Texts and word documents are styled as an
 * article, and sheets, slides, PDFs and pictures each have rules of their own. The class
 * `is-framed` adapts them to a page inside the client: less margin, no shadow, and a PDF that
 * starts at the very top. The rules for narrow windows override earlier ones of equal weight by
 * their position alone, so they must stay at the end.
 */
import { textFont } from '@base/textFont';
import { commonStyle } from '../site/clientLook';

/**
 * Some numbers depend on each other. The bar's 60px return as the upper edge of a PDF, and the
 * 108px taken from the window's height are the bar and two margins of 24px. A framed notice is
 * 36px high, a line of 20px and twice 8px, so 18px are taken off to centre it. Pieces of text out
 * of view are not laid out; until they first are, they count as 60 lines each, and paragraphs as
 * 2, which keeps the scroll bar plausible. The watermark lies above everything else, but lets
 * clicks through.
 */
export const pageStyles = `${commonStyle}
html { height: 100%; background: #f4f5f7; color: #1d2129; }
body { margin: 0; font: 15px/1.7 ${textFont}; }
a[href] { color: #245eeb; }
.is-framed:has(article) { background: #fff; }
/* In the client, a dark strip would stand beside the page. */
.is-framed body::-webkit-scrollbar { background: #f4f5f7; }

.bar { position: sticky; top: 0; z-index: 10; display: flex; align-items: center; gap: 12px;
  height: 60px; padding: 0 20px; background: #fff; box-shadow: 0 1px #e5e8ef; }
.bar h1 { display: flex; min-width: 0; margin: 0; font-size: 15px; white-space: nowrap; }
.bar bdi { overflow: hidden; text-overflow: ellipsis; }
.bar > span { flex: none; padding: 0 8px; border-radius: 6px; background: #f4f5f7; color: #4e5969; font-size: 12px; }
.bar a[href] { flex: none; margin-left: auto; padding: 0 12px; border-radius: 8px; background: #245eeb;
  color: #fff; font-size: 14px; line-height: 36px; text-decoration: none; }

article, .sheet, .slide { box-sizing: border-box; max-width: 916px; margin: 24px auto; border-radius: 8px;
  background: #fff; box-shadow: 0 0 0 1px #e5e8ef; overflow-wrap: anywhere; }
article { min-height: calc(100vh - 108px); padding: 48px 64px; overflow-x: auto; }
.is-framed article { min-height: 0; margin: 0 auto; padding: 32px; box-shadow: none; }
pre { margin: 0; font: inherit; white-space: pre-wrap; tab-size: 4; }
pre > div { content-visibility: auto; contain-intrinsic-height: auto 60lh; }
article > p { content-visibility: auto; contain-intrinsic-height: auto 2lh; }
img { max-width: 100%; }
table { border-collapse: collapse; }
td, th { padding: 4px 10px; border: 1px solid #e5e8ef; vertical-align: top; }
td p { margin: 0; }

.sheet { max-width: none; margin: 24px; padding: 12px 20px 20px; font-size: 13px; }
.sheet h2 { margin: 0 0 8px; font-size: 15px; }
.sheet div { overflow-x: auto; }
.sheet td { white-space: pre; }
.sheet td + td, .sheet th + td { min-width: 64px; }
.sheet th { background: #f4f5f7; color: #626b79; font-weight: 400; white-space: nowrap; }
.number { font-variant-numeric: tabular-nums; text-align: right; }

.slide { position: relative; aspect-ratio: 16 / 9; padding: 48px 64px; font-size: 20px; }
.slide h2 { margin: 0 0 20px; font-size: 32px; line-height: 1.3; }
.slide p { margin: 8px 0; }
.slide img { max-height: 360px; margin: 8px 8px 0 0; }
.slide::after { position: absolute; right: 20px; bottom: 12px; color: #626b79; font-size: 13px; content: attr(data-number); }

.pdf { position: absolute; inset: 60px 0 0; overflow: auto; padding: 8px 0; outline: none; }
.is-framed .pdf { top: 0; }
.pdf .pdfViewer .page { border-image: none; }
/* Its middle may lie below the window. */
.pdf .pdfViewer .page.loadingIcon::after { background-position-y: 160px; }
.page-number { position: fixed; right: 28px; bottom: 16px; z-index: 10; margin: 0; padding: 2px 12px;
  border-radius: 14px; background: #1d2129cc; color: #fff; font-size: 13px; }

/* It covers nothing of the document before its download is asked for. */
.keep-downloads { margin: 0; padding: 8px 20px; background: #fff; color: #4e5969; }
.bar:not(:has(a:focus)) + .keep-downloads { display: none; }

.picture { display: block; max-height: calc(100vh - 108px); margin: 24px auto; }
.watermark { position: fixed; inset: 0; z-index: 20; pointer-events: none; }

.notice { margin: 0; padding-top: 160px; color: #626b79; text-align: center; }
/* As a broken picture in the client, on the client's own ground. */
.is-framed:has(main > .notice:only-child) { background: none; }
.is-framed main > .notice:only-child { width: fit-content; margin: calc(50vh - 18px) auto 0; padding: 8px 14px;
  border-radius: 8px; background: #23262c; color: #e5e8ef; font-size: 14px; line-height: 20px; }
.is-framed main > .notice:only-child::before { display: inline-block; width: 16px; margin-right: 8px; vertical-align: -3px;
  content: url("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='none' stroke='%23f08c00'\
 stroke-width='2' stroke-linecap='round' stroke-linejoin='round'><path d='M21.7 18 13.7 4a2 2 0 0 0-3.4 0l-8 14A2 2 0 0 0 4 21h16a2 2 0 0 0 1.7-3M12 9v4M12 17h0'/></svg>"); }
.hint { margin: 8px 0 0; color: #626b79; }

@media (max-width: 600px) {
  .bar { padding: 0 16px; }
  article, .is-framed article { min-height: calc(100vh - 60px); margin: 0; padding: 20px 16px; border-radius: 0; }
  .sheet { margin: 12px; padding: 12px 16px 16px; }
  .slide { margin: 12px; padding: 6% 8%; font-size: 3vw; }
  .slide h2 { margin-bottom: 3vw; font-size: 5vw; }
  .slide img { zoom: 0.4; }
  .picture { margin: 0 auto; }
}
`;
