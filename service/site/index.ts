/**
 * A page is a route that calls `showPage` or `showPanel`: behind `forMembers` if it is for people who are
 * signed in, behind `forDriveOwners` if it shows files. `tests/e2e/serviceAddresses.test.ts` finds the client's
 * addresses in its source and opens them all.
 */
import type { ServiceCore, ServicePart } from '../part';
import { cleanUpRoutes } from './cleanUp';
import { documentRoutes } from './documents';
import { feedbackRoutes } from './feedback';
import { frozenRoutes } from './frozenPage';
import { fileIconRoutes } from './clientLook';
import { iconRoutes } from './icon';
import { noticeRoutes } from './noticePage';
import { registrationRoutes } from './registration';
import { pageRoads } from './visit';
import { webDriveRoutes } from './webDrive';
import { loginRoutes } from './webLogin';

/** The service's web site: the pages that the client frames or opens in the browser. */
export function startSite(core: ServiceCore): ServicePart {
  const roads = pageRoads(core, {
    ...loginRoutes,
    ...registrationRoutes,
    ...webDriveRoutes,
    ...cleanUpRoutes,
    ...frozenRoutes,
    ...noticeRoutes,
    ...documentRoutes,
    ...feedbackRoutes,
    ...fileIconRoutes,
    ...iconRoutes,
  });
  return { roads };
}
