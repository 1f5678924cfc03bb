/** The space a request belongs to, sent as `buss_type`. */
export const bussType = {
  PERSON: 0,
  SAFEBOX: 100,
  SHAREDIR: 200,
  ZYVO_TEAM: 10001,
  VESSA_TEAM: 10005,
  CORRIN_TEAM: 10001,
} as const;

export type BusinessTypeName = keyof typeof bussType;
