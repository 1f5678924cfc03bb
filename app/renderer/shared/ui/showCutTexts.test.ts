// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { showCutTexts } from './showCutTexts';

it('shows a text in full only where it is cut and nothing else tells it', () => {
  showCutTexts();
  document.body.innerHTML = `<p class="zv-ellipsis">a long name</p>
    <p class="zv-ellipsis" title="more than the text">a long name</p>
    <p title="a long name.txt"><span class="zv-ellipsis">a long name</span></p>`;
  const places = [...document.querySelectorAll<HTMLElement>('.zv-ellipsis')];
  // happy-dom lays nothing out, so both widths are set by hand: 200 against 100 counts as cut, 100
  // against 100 doesn't. They must be configurable because the second call defines them again.
  function titlesAt(scrollWidth: number): string[] {
    return places.map((place) => {
      Object.defineProperty(place, 'scrollWidth', { value: scrollWidth, configurable: true });
      Object.defineProperty(place, 'clientWidth', { value: 100, configurable: true });
      place.dispatchEvent(new Event('pointerover', { bubbles: true }));
      return place.title;
    });
  }
  expect(titlesAt(200)).toEqual(['a long name', 'more than the text', '']);
  // The first title goes again because the earlier round had set it; the second was there before
  // and stays.
  expect(titlesAt(100)).toEqual(['', 'more than the text', '']);
});
