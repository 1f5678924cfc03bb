/*
 * Hands the module to registerTeamView on import, and exports the page.
 */
import { registerTeamView } from '../recipe';
import { teamNoticeModule } from './teamNoticeModule';
import TeamNoticePage from './TeamNoticePage.vue';

registerTeamView('teamNotice', teamNoticeModule);

export default TeamNoticePage;
