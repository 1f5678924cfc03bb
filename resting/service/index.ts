import type { CommandRoad } from '@service/http/commandRoad';
import type { ServiceCore, ServicePart } from '@service/part';
import type { UploadRoad } from '@service/transfer/uploadRoad';
import { startOlderPictures } from './olderPictures';
import { startPageUploads } from './pageUploads';

/** Answers what rests: uploads by a page alone, and the older notes' pictures. */
export function startResting(
  core: ServiceCore,
  commands: CommandRoad,
  uploads: UploadRoad,
): ServicePart[] {
  return [startPageUploads(core, commands, uploads), startOlderPictures(core)];
}
