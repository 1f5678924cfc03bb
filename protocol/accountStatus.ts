/** `user_status` of a `SpaceCleanInfoMsg`. Who is in a clean-up period has to free space before its end. */
export const AccountStatus = { normal: 0, cleanup: 1, frozen: 2, reset: 3 } as const;
