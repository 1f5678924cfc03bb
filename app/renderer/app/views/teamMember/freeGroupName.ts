const NEW_GROUP_NAME = '新建分组';

/** The name that a new group is offered: the service takes none twice. */
export function freeGroupName(taken: string[]): string {
  let count = taken.filter((name) => name === NEW_GROUP_NAME).length;
  while (count > 0 && taken.includes(NEW_GROUP_NAME + count)) count += 1;
  return count > 0 ? NEW_GROUP_NAME + count : NEW_GROUP_NAME;
}
