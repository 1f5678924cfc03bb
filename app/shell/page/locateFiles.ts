/**
 * Lets a page ask where dropped and chosen files lie. It hears of them at once, however many they are;
 * the shell looks their paths up in parts meanwhile. Runs in the page.
 */
export function locateFiles(announce: () => void): {
  filePaths: (files: readonly File[]) => Promise<string[]>;
  /** A part of the files of the oldest question. */
  asked: (start: number, end: number) => File[];
  /** The paths of its next files. */
  found: (paths: string[]) => void;
  answered: () => void;
} {
  const questions: {
    files: readonly File[];
    paths: string[];
    answer: (paths: string[]) => void;
  }[] = [];
  // The browser would open what nobody takes.
  const keepPage = (event: DragEvent): void => {
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
  };
  addEventListener('drop', keepPage, true);
  return {
    filePaths: (files) =>
      new Promise((answer) => {
        if (questions.push({ files, paths: [], answer }) === 1) announce();
      }),
    asked: (start, end) => questions[0]?.files.slice(start, end) ?? [],
    found: (paths) => void questions[0]?.paths.push(...paths),
    answered: () => {
      const first = questions.shift();
      if (questions[0]) announce();
      first?.answer(first.paths);
    },
  };
}
