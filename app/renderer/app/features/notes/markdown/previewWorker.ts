/**
 * What somebody else's note can make costly is done here, where it can be ended. Each library loads when a
 * note first needs it.
 */
const works = {
  blocks: async () => (await import('./markdownRenderer')).renderBlocks,
  formulas: async () => (await import('./typeset')).typeset,
  code: async () => (await import('./highlight')).highlight,
  flowchart: async () => (await import('./drawFlowchart')).drawFlowchart,
  diagram: async () => (await import('./drawDiagram')).loadDiagrams(),
};

type Works = { [Name in keyof typeof works]: Awaited<ReturnType<(typeof works)[Name]>> };
export type WorkName = keyof Works;
export type ValuesOf<Name extends WorkName> = Parameters<Works[Name]>;
export type ResultOf<Name extends WorkName> = Awaited<ReturnType<Works[Name]>>;

export interface Order {
  name: WorkName;
  values: unknown[];
}

/** It says `begun` once it has loaded what it needs. */
export type Report = { begun: true } | { result: unknown } | { error: unknown };

addEventListener('message', ({ data }: MessageEvent<Order>) => {
  carryOut(data).then(
    (result) => report({ result }),
    (error: unknown) => report({ error }),
  );
});

async function carryOut({ name, values }: Order): Promise<unknown> {
  const work = (await works[name]()) as (...values: unknown[]) => unknown;
  report({ begun: true });
  return work(...values);
}

function report(message: Report): void {
  postMessage(message);
}
