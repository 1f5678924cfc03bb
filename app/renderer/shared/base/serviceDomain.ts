/**
 * The service's domain, whose cookies the client's pages share: they live one label below it, or on
 * the same host where that is a number.
 */
export function serviceDomain(): string {
  const { hostname } = window.location;
  return /^[\d.]+$/.test(hostname) ? hostname : hostname.split('.').slice(1).join('.');
}
