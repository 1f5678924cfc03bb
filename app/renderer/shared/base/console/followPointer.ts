/** Lets the user drag an element of fixed position by its handle; it stays inside the window. */
export function followPointer(handle: HTMLElement, moved: HTMLElement): void {
  handle.addEventListener('pointerdown', (press) => {
    // The rectangle at the press is the base for the whole drag, so the element keeps its distance
    // to the pointer: with left 100, a press at 110 and a move to 130 give left 120.
    const { left, top } = moved.getBoundingClientRect();
    handle.setPointerCapture(press.pointerId);
    const follow = (move: PointerEvent) => {
      // For an element larger than the window `room` is negative; the outer max wins and holds the
      // edge at 0.
      const place = (wanted: number, room: number) => `${Math.max(0, Math.min(wanted, room))}px`;
      moved.style.inset = 'auto';
      moved.style.left = place(
        left + move.clientX - press.clientX,
        window.innerWidth - moved.offsetWidth,
      );
      moved.style.top = place(
        top + move.clientY - press.clientY,
        window.innerHeight - moved.offsetHeight,
      );
    };
    handle.addEventListener('pointermove', follow);
    const stop = () => handle.removeEventListener('pointermove', follow);
    handle.addEventListener('lostpointercapture', stop, { once: true });
  });
}
