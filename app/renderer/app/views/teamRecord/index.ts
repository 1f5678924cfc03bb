/*
 * Hands the module to registerTeamView on import, and exports the page.
 */
import { registerTeamView } from '../recipe';
import { teamRecordModule } from './teamRecordModule';
import TeamRecordPage from './TeamRecordPage.vue';

registerTeamView('teamRecord', teamRecordModule);

export default TeamRecordPage;
