let count = 0;

/** Vue's own ids begin anew in whatever is mounted by itself, such as the search over a view. */
export function newListId(): string {
  count += 1;
  return `list-${count}`;
}
