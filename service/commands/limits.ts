/** Levels of folders below a space's top folder. */
export const deepestFolder = 50;

/** Items of one kind in one command. Clients send a whole selection at once. */
export const mostItems = 100_000;

/** Values that an account keeps for its owner. */
export const mostSettings = 1000;

export const mostItemsInSpace = 10_000_000;
export const mostItemsInFolder = 1_000_000;

/** Folders and files that one copy makes at most: copies of copies double with every command. */
export const mostCopiedItems = 200_000;

export const largestFile = 1024 ** 4;

/** Space of a new account. */
export const firstSpace = 10 * 1024 ** 4;

const day = 24 * 60 * 60 * 1000;

/** How long the recycle bin keeps items. */
export const recycleBinDays = 30;
export const recycleBinLifetime = recycleBinDays * day;
