export interface PagerRow {
  /** The pages between the first and the last that have a button. */
  pagers: number[];
  showPrevMore: boolean;
  showNextMore: boolean;
}

/** With more than five pages, five numbered buttons: the first, three in the middle, the last. */
export function pagerRow(pageCount: number, current: number): PagerRow {
  const isLong = pageCount > 5;
  const showPrevMore = isLong && current > 3;
  const showNextMore = isLong && current + 2 < pageCount;
  const pages = (from: number, to: number) =>
    Array.from({ length: Math.max(0, to - from + 1) }, (_, offset) => from + offset);

  let pagers = pages(2, pageCount - 1);
  if (showPrevMore && showNextMore) pagers = pages(current - 1, current + 1);
  else if (showNextMore) pagers = pages(2, 4);
  else if (showPrevMore) pagers = pages(pageCount - 3, pageCount - 1);
  return { pagers, showPrevMore, showNextMore };
}
