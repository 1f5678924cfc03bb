/*
 * Registers the team info store module under 'teamInfo' and exports its page.
 */
import { registerTeamView } from '../recipe';
import { teamInfoModule } from './teamInfoModule';
import TeamInfoPage from './TeamInfoPage.vue';

registerTeamView('teamInfo', teamInfoModule);

export default TeamInfoPage;
