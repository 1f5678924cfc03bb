/*
 * Starts the page: prepares error reports, messages and view routes, then mounts a Vue app that
 * draws nothing but the router's current view. Each completed navigation is passed on to the
 * store, the emitter and the reports. Further modules are loaded two seconds later.
 */
import '@static/styles/index.css';
import { createApp, h, nextTick } from 'vue';
import { RouterView } from 'vue-router';
import '@shared/ui/icons/fileTypeIcons';
import { bridge } from '@shared/bridge';
import { loadDelayedModules, takeFirstWishes } from '@boot/delayedModules';
import { reportErrors } from '@boot/errorReports';
import { serveLegacyHost } from '@boot/legacyHost';
import { followMainProcess, saveRecords } from '@boot/mainProcessMessages';
import { register } from '@boot/register';
import { setUpPage } from '@boot/setUpPage';
import { reportStartTimes, tellMonitorOfMainProcess } from '@boot/startTimes';
import { installDebugPanel, log } from '@shared/base/console';
import { tellReturns } from '@shared/base/returns';
import { followDays } from '@shared/base/today';
import { showCutTexts } from '@shared/ui/showCutTexts';
import { emitter } from '@core/emitter';
import { report } from '@shared/base/report';
import { addViewRoutes } from '@boot/routes';
import { router } from '@core/router';
import { store } from '@core/store';
import { ZvMain } from '@frame';

const DELAY_BEFORE_OTHER_MODULES = 2000;
// Imports are evaluated first, so this time doesn't include them.
window.g_start_time = Date.now();

const app = createApp({ render: () => h(RouterView) });
installDebugPanel();
reportErrors(app);
setUpPage(app);
tellMonitorOfMainProcess(bridge());
followMainProcess();
tellReturns();
followDays();
showCutTexts();
takeFirstWishes();
register();
setTimeout(loadDelayedModules, DELAY_BEFORE_OTHER_MODULES);

// Installing the router starts the first navigation, so the routes and the hook below must be
// there before `app.use`.
addViewRoutes(ZvMain);
router.afterEach(async ({ name }, _from, failure) => {
  // The hook is also called for navigations that were aborted or led nowhere new.
  if (failure) return;
  if (name) store.commit('nav/setCurModAlias', String(name));
  // Lets the new view be rendered before it is told that it is active.
  await nextTick();
  emitter.emit(`module:${String(name)}:active`);
  report.hot(`module_${String(name)}`);
});
// The address names the view; without one it is the drive.
app.use(store).use(router).mount('#app');
serveLegacyHost();

window.addEventListener('load', () => log('All resources finished loading!'));
window.addEventListener('beforeunload', saveRecords);
// The timeout runs after this module has finished, when `g_js_time` below is set.
setTimeout(reportStartTimes);
window.g_js_time = Date.now();
