import type { ZyvoJSBridge } from '../../../bridge';
import { monitor } from '../core/monitor';

/** Takes over the main process's marks, from which the window's times are counted. */
export function tellMonitorOfMainProcess(main: ZyvoJSBridge): void {
  monitor.setMainBaseTime(main.mainBaseTime);
  monitor.setMainStartTime(main.mainStartTime);
  monitor.setMainIpcTime(main.mainIpcTime);
  const { uin } = main.loginInfo;
  if (Number(uin)) monitor.setConfig({ uin, version: main.sentryVer });
  monitor.reportTimeLength('mainInitTime', main.mainInitTime);
}

export function reportStartTimes(bootStart: number): void {
  const styles = performance.getEntriesByType('resource').filter(({ name }) => /\.css$/.test(name));
  const stylesEnd = Math.max(0, ...styles.map((entry) => entry.startTime + entry.duration));
  monitor.reportTime('cssReadyTime', performance.timeOrigin + stylesEnd);
  monitor.reportTime('domReadyTime', Date.now());
  monitor.reportTime('renderStartTime', bootStart, true);
}
