/** The proxy can't be reached, or doesn't pass the request on. */
export class ProxyFailure extends Error {
  /** `status`: with which the proxy refused, if it answered. */
  constructor(
    message: string,
    readonly status?: number,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** The other side has said nothing for longer than the request's patience. */
export class Silence extends Error {
  constructor() {
    super('The server fell silent');
  }
}

const cuts = new Set(['ECONNRESET', 'EPIPE', 'ERR_STREAM_PREMATURE_CLOSE']);

/** The connection broke: the request may have been carried out, although no whole answer came. */
export function wasCut(error: unknown): boolean {
  const reason = error instanceof ProxyFailure ? error.cause : error;
  return reason instanceof Error && cuts.has((reason as NodeJS.ErrnoException).code ?? '');
}
