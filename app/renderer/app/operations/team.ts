import { explore } from './explore';
import { location } from './location';
import { previewInTeam } from './preview';

type TeamOperator = typeof teamOperator;

declare module '@core/windowEvents' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface TeamOperations extends TeamOperator {}
}

/** The operations on a team space's items, as the bus event `teamOperator:action` asks for them. */
export const teamOperator = { explore, location, preview: previewInTeam };
