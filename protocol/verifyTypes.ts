/** The `verify_type` of a way to recover the safebox's password. */
export const VerifyType = { questions: 1, mail: 2, phone: 3 } as const;
