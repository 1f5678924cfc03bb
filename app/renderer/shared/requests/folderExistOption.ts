const REFUSE_TAKEN_NAME = 1;
const MERGE_INTO_EXISTING = 2;

/** What a request says for a name that another folder has. Only a user's own folder must be new. */
export function folderExistOption({ isNew }: { isNew?: boolean }): number {
  return isNew ? REFUSE_TAKEN_NAME : MERGE_INTO_EXISTING;
}
