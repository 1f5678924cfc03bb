/**
 * A list of groups that has come anew. The one that is being named stays in its place, though it may have gone
 * elsewhere: the next keys are for its name, and would else be for something else.
 */
export function keepNamed<Group extends { group_id: number }>(
  groups: Group[],
  before: readonly Group[],
  namedId: number | undefined,
): Group[] {
  const isNamed = ({ group_id }: Group) => group_id === namedId;
  const place = before.findIndex(isNamed);
  const isGone = place >= 0 && !groups.some(isNamed);
  return isGone ? groups.toSpliced(place, 0, before[place]!) : groups;
}
