/*
 * Hands the module to registerTeamView on import, and exports the page.
 */
import { registerTeamView } from '../recipe';
import { teamShareModule } from './teamShareModule';
import TeamSharePage from './TeamSharePage.vue';

registerTeamView('teamShare', teamShareModule);

export default TeamSharePage;
