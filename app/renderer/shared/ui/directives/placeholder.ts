import type { Directive } from 'vue';

/** Gives a field its hint once, when it is shown. */
export const vPlaceholder: Directive<HTMLInputElement, string> = {
  mounted(field, { value }) {
    requestAnimationFrame(() => field.setAttribute('placeholder', value));
  },
};
