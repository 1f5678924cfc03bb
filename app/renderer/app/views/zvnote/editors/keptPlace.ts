/** Where the cursor belongs once somebody else's change has come into the text around it. */
export function keptPlace(before: string, after: string, place: number): number {
  if (after.startsWith(before.slice(0, place))) return place;
  const behind = before.slice(place);
  return after.endsWith(behind) ? after.length - behind.length : Math.min(place, after.length);
}
