import { markedParts } from './markedParts';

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
  const { content, keyword, wrapBegin, wrapEnd, caseSensitive } = request;
  return markedParts(content, keyword, caseSensitive)
    .map(({ text, isMarked }) =>
      isMarked ? wrapBegin + escapeHtml(text) + wrapEnd : escapeHtml(text),
    )
    .join('');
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
