/*
 * Sends a usage event with platform, version and account added; fields in more override these.
 */
import { report } from '@shared/base/report';
import { bridge } from '@shared/bridge';

export function reportUse(event_id: string, more: { common_ext?: string } = {}): void {
  const { platform: os, sentryVer: app_version, loginInfo } = bridge();
  report.ulmo({ event_id, event_code: 0, os, app_version, uin: loginInfo.uin, ...more });
}
