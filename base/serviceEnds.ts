/** A service ends with this code when a newer one has written its data, */
export const DATA_IS_NEWER = 3;
/** and with this one when another runs with its folder. */
export const FOLDER_IS_IN_USE = 4;
