import type { ZyvoJSBridge } from '@bridge';
import { monitor } from '@shared/base/monitor';

declare global {
  interface Window {
    /** When the style sheets were there, the boot began, and the entry module had run. */
    g_css_time: number;
    g_start_time: number;
    g_js_time: number;
  }
}

/** Takes over the main process's marks, from which the window's times are counted. */
export function tellMonitorOfMainProcess(main: ZyvoJSBridge): void {
  monitor.setMainBaseTime(main.mainBaseTime);
  monitor.setMainStartTime(main.mainStartTime);
  monitor.setMainIpcTime(main.mainIpcTime);
  const { uin } = main.loginInfo;
  if (Number(uin)) monitor.setConfig({ uin, version: main.sentryVer });
  monitor.reportTimeLength('mainInitTime', main.mainInitTime);
}

export function reportStartTimes(): void {
  monitor.reportTime('cssReadyTime', window.g_css_time);
  monitor.reportTime('domReadyTime', window.g_js_time);
  monitor.reportTime('renderStartTime', window.g_start_time, true);
}
