/*
 * Registers the member store module under 'teamMember' and exports its page.
 */
import { registerTeamView } from '../recipe';
import { teamMemberModule } from './teamMemberModule';
import TeamMemberPage from './TeamMemberPage.vue';

registerTeamView('teamMember', teamMemberModule);

export default TeamMemberPage;
