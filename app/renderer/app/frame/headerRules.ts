/** Which buttons the toolbar row shows. */
export interface HeaderButtons {
  upload: boolean;
  create: boolean;
  createFolder: boolean;
  note: boolean;
  sharedir: boolean;
  refresh: boolean;
}

export interface HeaderSituation {
  alias: string;
  searching: boolean;
  isSelectionMode: boolean;
  /** The team space's view shows its root folder. */
  isTeamRoot: boolean;
  /** The shared-group view shows the list of groups. */
  isGroupList: boolean;
  safeboxStatus?: string;
}

const libraryViews = ['recent', 'disk', 'audio', 'video', 'doc', 'photo', 'time'];

export function headerButtons(situation: HeaderSituation): HeaderButtons {
  const { alias, safeboxStatus = '' } = situation;
  const isFree = !situation.searching && !situation.isSelectionMode;
  const isTeamRoot = alias === 'teamFile' && situation.isTeamRoot;
  const isInTeamFolder = alias === 'teamFile' && !situation.isTeamRoot;
  const isSafeboxOpen = alias === 'safebox' && ['opened', 'empty'].includes(safeboxStatus);
  const isInGroup = alias === 'sharedir' && !situation.isGroupList;
  const refresh = isFree && (libraryViews.includes(alias) || isSafeboxOpen || isInGroup);
  return {
    refresh,
    upload: refresh || (isFree && isInTeamFolder),
    create: isFree && (['recent', 'disk'].includes(alias) || isInTeamFolder || isSafeboxOpen),
    createFolder: isFree && isTeamRoot,
    note: alias === 'note',
    sharedir: alias === 'sharedir',
  };
}
