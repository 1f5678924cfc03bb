import { onBeforeUnmount, watch } from 'vue';
import { useWindowStore } from '@core/store';
import { letIn } from '@shared/base/gate';
import { bridge } from '@shared/bridge';
import { inServiceScheme } from './addresses';

const FIRST_QUERY_AFTER = 10_000;
/** A timer that is set for longer fires at once. */
const LONGEST_TIMER = 2 ** 31 - 1;

let requestsForCard = 0;

/** While the component is shown, asks for the promotion card and opens it when there is one. */
export function usePromotionCard(): void {
  const store = useWindowStore();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function askAfter(time: number): void {
    clearTimeout(timer);
    timer =
      time > LONGEST_TIMER
        ? setTimeout(() => askAfter(time - LONGEST_TIMER), LONGEST_TIMER)
        : setTimeout(() => void store.dispatch('ad/loadPromlyConfig'), time);
  }

  function openCard(): void {
    const request = (requestsForCard += 1);
    // An open card is taken over, and its clicks count once.
    bridge()
      .ui.promly()
      .on('click', () => {
        if (request === requestsForCard) void store.dispatch('ad/reportPromlyClick');
      });
  }

  askAfter(FIRST_QUERY_AFTER);
  onBeforeUnmount(() => clearTimeout(timer));
  watch(
    () => store.state.ad.promlydata,
    ({ pic, url, nextInterval, needShow }) => {
      const card = { pic: inServiceScheme(pic), url: inServiceScheme(url) };
      Object.assign(bridge().promlyData, card);
      if (nextInterval) askAfter(nextInterval);
      if (!needShow) return;
      void store.dispatch('ad/resetNeedShow');
      if (card.pic) letIn(openCard);
    },
  );
}
