/** The proxy can't be reached, or doesn't pass the request on. */
export class ProxyFailure extends Error {
  /** `status`: with which the proxy refused, if it answered. */
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message);
  }
}

/** The other side has said nothing for longer than the request's patience. */
export class Silence extends Error {
  constructor() {
    super('The server fell silent');
  }
}
