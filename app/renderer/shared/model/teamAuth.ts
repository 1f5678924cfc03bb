/**
 * The rights of a team space and the largest level that still holds each. The levels are the
 * service's; a smaller one holds more rights, and 0 means "in no team".
 */
export const teamAuth = {
  TEAM_CREATER: 10,
  TEAM_MANAGE: 20,
  DIR_MANAGE: 30,
  MANAGE: 30,
  COPY_MOVE: 40,
  MODIFY: 40,
  DELETE: 40,
  UPLOAD: 50,
  DOWNLOAD: 60,
  READ: 60,
} as const;

export type TeamRight = keyof typeof teamAuth;
