/**
 * Whether a Node.js runs a packed client that needs "20.19", say: later versions of the same line do. Those of
 * other lines can't load the database that is packed with it.
 */
export function isFitting(needed, version = process.versions.node) {
  const [line, least] = needed.split('.').map(Number);
  const [ownLine, own] = version.split('.').map(Number);
  return ownLine === line && own >= least;
}
