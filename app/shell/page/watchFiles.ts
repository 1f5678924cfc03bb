/**
 * Finds out where dropped and chosen files lie before the page's own handlers see them: the event
 * is held, the shell looks the paths up, and the same event is raised again. Runs in the page.
 */
export function watchFiles(announce: () => void): {
  filePath: (file: File) => string;
  /** A part of the files of the oldest event that is held. */
  held: (start: number, end: number) => File[];
  /** The paths of its next files. */
  found: (paths: string[]) => void;
  release: () => void;
} {
  const paths = new WeakMap<File, string>();
  const waiting: { files: File[]; known: number; raise: () => void }[] = [];
  const raisedAgain = new WeakSet<Event>();

  const hold = (event: Event, files: File[], raise: () => Event): void => {
    if (raisedAgain.has(event) || files.length === 0) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    const { target } = event;
    waiting.push({
      files,
      known: 0,
      raise: () => {
        const again = raise();
        raisedAgain.add(again);
        target?.dispatchEvent(again);
      },
    });
    if (waiting.length === 1) announce();
  };

  addEventListener(
    'drop',
    (event) => {
      const files = [...(event.dataTransfer?.files ?? [])];
      hold(event, files, () => {
        // Adding the files one by one takes a time that grows with the square of their number.
        const dataTransfer = Object.defineProperties(new DataTransfer(), {
          files: { value: Object.assign(files, { item: (index: number) => files[index] ?? null }) },
          types: { value: ['Files'] },
        });
        const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
        return new DragEvent('drop', {
          bubbles: true,
          cancelable: true,
          composed: true,
          dataTransfer,
          ...{ clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey },
        });
      });
    },
    true,
  );
  addEventListener(
    'change',
    (event) => {
      const field = event.target as HTMLInputElement;
      const files = field.type === 'file' ? [...(field.files ?? [])] : [];
      hold(event, files, () => new Event('change', { bubbles: true }));
    },
    true,
  );

  return {
    filePath: (file) => paths.get(file) ?? '',
    held: (start, end) => waiting[0]?.files.slice(start, end) ?? [],
    found: (found) => {
      const [first] = waiting;
      if (first) for (const path of found) paths.set(first.files[first.known++]!, path);
    },
    release: () => {
      const first = waiting.shift();
      if (waiting[0]) announce();
      first?.raise();
    },
  };
}
