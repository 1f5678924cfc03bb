/** The service's domain, whose cookies the client's pages share: they live one label below it. */
export function serviceDomain(): string {
  return window.location.hostname.split('.').slice(1).join('.');
}
