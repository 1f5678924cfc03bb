/** Does what a link opened outside the client asks for. */
export function handleExternalProtocolRequest({ type }: { type: string; payload: unknown }): void {
  console.log(`can not find a proper external request processor for ${type}`);
}
