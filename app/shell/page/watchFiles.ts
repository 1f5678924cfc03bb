/**
 * Finds out where dropped and chosen files lie before the page's own handlers see them: the event
 * is held, the shell looks the paths up, and the same event is raised again. Runs in the page.
 */
export function watchFiles(announce: (count: number) => void): {
  filePath: (file: File) => string;
  file: (index: number) => File;
  arrived: (paths: string[]) => void;
} {
  const paths = new WeakMap<File, string>();
  const waiting: { files: File[]; raise: () => void }[] = [];
  const raisedAgain = new WeakSet<Event>();

  const hold = (event: Event, files: File[], raise: () => Event): void => {
    if (raisedAgain.has(event) || files.length === 0) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    const { target } = event;
    waiting.push({
      files,
      raise: () => {
        const again = raise();
        raisedAgain.add(again);
        target?.dispatchEvent(again);
      },
    });
    if (waiting.length === 1) announce(files.length);
  };

  addEventListener(
    'drop',
    (event) => {
      const files = [...(event.dataTransfer?.files ?? [])];
      hold(event, files, () => {
        const dataTransfer = new DataTransfer();
        for (const file of files) dataTransfer.items.add(file);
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
    file: (index) => waiting[0]!.files[index]!,
    arrived: (found) => {
      const first = waiting.shift();
      first?.files.forEach((file, index) => paths.set(file, found[index] ?? ''));
      if (waiting[0]) announce(waiting[0].files.length);
      first?.raise();
    },
  };
}
