/**
 * The pages that the client frames or opens in the browser. All are written with `html.ts`, and know by
 * `webSignIn.ts` and `browserCaller.ts` who asks. A page is a route that calls `showPage` or `showPanel`: behind
 * `forMembers` if it is for people who are signed in, behind `forDriveOwners` if it shows files.
 * `tests/e2e/serviceAddresses.test.ts` finds the client's addresses in its source and opens them all.
 */
import type { ServiceCore, ServicePart } from '../part';
import { cleanUpRoutes } from './cleanUp';
import { fileIconRoutes } from './clientLook';
import { showClientLink } from './clientLink';
import { documentRoutes } from './documents';
import { feedbackRoutes, feedbackWriterRoutes } from './feedback';
import { frozenRoutes } from './frozenPage';
import { iconRoutes } from './icon';
import { noticeRoutes } from './noticePage';
import { previewCommands, previewRoutes } from './preview';
import { registrationRoutes } from './registration';
import { signInJumps } from './signInJumps';
import { showSupport } from './support';
import { pageRoads } from './visit';
import { webDriveRoutes } from './webDrive';
import { loginRoutes } from './webLogin';

export function startSite(core: ServiceCore): ServicePart {
  return {
    commands: previewCommands(core.keys),
    roads: pageRoads(core, {
      'GET /open_client': showClientLink,
      'GET /support': showSupport,
      'GET /feedback': showSupport,
      ...previewRoutes,
      ...signInJumps,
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
    }),
    roadsForAnyPage: pageRoads(core, feedbackWriterRoutes),
  };
}
