import type { PreviewRequest } from '@bridge';

/** A field of the request for which this window was opened. */
export function syncData<Name extends keyof PreviewRequest>(name: Name) {
  const answer = window.remoteRequire('desktop').sendSync(`zv:preview:${name}` as const);
  return (answer ?? undefined) as PreviewRequest[Name] | undefined;
}
