export interface HighlightRequest {
  /** Raw text, not escaped. */
  content: string;
  keyword: string;
  /** Markup put around each marked part. */
  wrapBegin: string;
  wrapEnd: string;
  caseSensitive?: boolean;
}

/**
 * Marks every occurrence of a keyword and returns HTML: the marks are markup, the text itself is
 * escaped. Occurrences without a gap between them share one mark.
 */
export function keywordHighlighter(request: HighlightRequest): string {
  const { content, keyword, wrapBegin, wrapEnd, caseSensitive = false } = request;
  if (!keyword) return escapeHtml(content);
  const literal = keyword.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const runs = new RegExp(`(?:${literal})+`, caseSensitive ? 'gu' : 'giu');
  let html = '';
  let end = 0;
  for (const run of content.matchAll(runs)) {
    html += escapeHtml(content.slice(end, run.index));
    html += wrapBegin + escapeHtml(run[0]) + wrapEnd;
    end = run.index + run[0].length;
  }
  return html + escapeHtml(content.slice(end));
}

const entities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => entities[character] ?? character);
}
