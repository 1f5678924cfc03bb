/** No drop, no button of the mouse and no pinch takes the window away from its page or changes its scale. */
export function keepPageInPlace(window: Window): void {
  const { document } = window;
  const cancel = (event: Event): void => event.preventDefault();
  document.addEventListener('dragover', cancel);
  document.addEventListener('drop', cancel);
  const cancelPinch = (event: WheelEvent): void => {
    if (event.ctrlKey) event.preventDefault();
  };
  window.addEventListener('wheel', cancelPinch, { passive: false });
  const cancelHistoryButton = (event: MouseEvent): void => {
    if (event.button !== 3 && event.button !== 4) return;
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('mouseup', cancelHistoryButton, true);
}
