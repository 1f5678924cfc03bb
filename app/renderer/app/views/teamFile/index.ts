/*
 * Registers the team file view with its store module and ties folders to addresses: a /folder/
 * path opens the key in its last segment, and going from there to another teamFile address returns
 * to the root.
 */
import { router } from '@core/router';
import { store } from '@core/store';
import { registerTeamView } from '../recipe';
import { teamFileModule } from './teamFileModule';
import ZvTeamFile from './ZvTeamFile.vue';

registerTeamView('teamFile', teamFileModule);

// The guard also sees the navigation that loaded this view.
router.beforeResolve((to, from) => {
  if (to.name === 'teamFile' && to.path.includes('/folder/')) {
    void store.dispatch('teamFile/openDirByKey', to.path.split('/').at(-1)!);
  } else if (to.name === 'teamFile' && from.name === 'teamFile' && from.path.includes('/folder/')) {
    void store.dispatch('teamFile/returnRoot');
  }
});

export default ZvTeamFile;
