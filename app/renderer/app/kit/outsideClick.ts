import { onBeforeUnmount, onMounted, type Ref } from 'vue';

/** Closes an open menu when a click or right click lands anywhere outside the element. */
export function useOutsideClick(element: Readonly<Ref<HTMLElement | null>>, close: () => void) {
  const check = (event: Event) => {
    if (!(event.target instanceof Node) || !element.value?.contains(event.target)) close();
  };
  onMounted(() => {
    document.addEventListener('click', check, { capture: true });
    document.addEventListener('contextmenu', check, { capture: true });
  });
  onBeforeUnmount(() => {
    document.removeEventListener('click', check, { capture: true });
    document.removeEventListener('contextmenu', check, { capture: true });
  });
}
