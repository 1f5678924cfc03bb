/** Levels of folders below a space's top folder. */
export const DEEPEST_FOLDER = 50;

/** Items of one kind in one command. Clients send a whole selection at once. */
export const MOST_ITEMS = 100_000;

/** Values that an account keeps for its owner. */
export const MOST_SETTINGS = 1000;

export const MOST_ITEMS_IN_SPACE = 10_000_000;
export const MOST_ITEMS_IN_FOLDER = 1_000_000;

/** Folders and files that one copy makes at most: copies of copies double with every command. */
export const MOST_COPIED_ITEMS = 200_000;

export const LARGEST_FILE = 1024 ** 4;

/** Space of a new account. */
export const FIRST_SPACE = 10 * 1024 ** 4;

const DAY = 24 * 60 * 60 * 1000;

/** How long the recycle bin keeps items. */
export const RECYCLE_BIN_DAYS = 30;
export const recycleBinLifetime = RECYCLE_BIN_DAYS * DAY;
