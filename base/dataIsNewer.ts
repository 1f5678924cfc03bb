/** A service ends with this code when a newer one has written its data. */
export const DATA_IS_NEWER = 3;
