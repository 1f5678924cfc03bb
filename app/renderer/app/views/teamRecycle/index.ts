/*
 * Hands the module to registerTeamView on import, and exports the page.
 */
import { registerTeamView } from '../recipe';
import { teamRecycleModule } from './teamRecycleModule';
import TeamRecyclePage from './TeamRecyclePage.vue';

registerTeamView('teamRecycle', teamRecycleModule);

export default TeamRecyclePage;
