/** The text that stands there in full, once the mouse comes to one that its place cuts. */
export function showCutTexts(): void {
  document.addEventListener('pointerover', ({ target }) => {
    const place = (target as Element).closest<HTMLElement>('.zv-ellipsis');
    if (!place || (place.title && !ours.has(place))) return;
    const text = place.innerText.trim();
    const isCut = place.scrollWidth > place.clientWidth;
    const isToldAround = place.parentElement?.closest<HTMLElement>('[title]')?.title.includes(text);
    if (isCut && !isToldAround) place.title = text;
    else place.removeAttribute('title');
    ours.add(place);
  });
}

/** Those with another title have more to say than their text. */
const ours = new WeakSet<Element>();
