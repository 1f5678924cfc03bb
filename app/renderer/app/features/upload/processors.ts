/*
 * Builds, for each category of upload, the callbacks that make its folders and react when a file
 * has arrived or failed. A destination supplies only its space and its own folder request;
 * `processor` wraps these in shared steps, so announcing, logging and the reaction to a full space
 * are the same for all who use it. Pictures of notes have handlers of their own and make no
 * folders. The group's owner and the team's number travel in the task's extra info, so tasks for
 * those two must carry it.
 */
import { announce } from '@core/changes';
import { store } from '@core/store';
import { resultCodes, type DirItem } from '@protocol';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import { unasked } from '@shared/requests/asked';
import { driveOf, namespace as diskServices } from '@shared/requests/diskServices';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { driveSpace, groupSpace, spaceOf, teamSpace, type Space } from '@shared/spaces';
import { toErrorInfo } from '@transfer/tasks';
import type { UploadTask, UploadProcessor } from '@transfer/upload';
import { noteProcessor } from './noteProcessor';
import { tellOfBoth } from './tellOfBoth';

const logger = namespace('manager');
const CreateType = { REPAIR: 1, TOP_OF_UPLOAD: 2, INSIDE_UPLOAD: 3 };

interface Destination {
  space(task: UploadTask): Space;
  createDir(place: Place, task: UploadTask, isRepair: boolean): Promise<DirItem>;
}

type Place = ReturnType<typeof placeOf>;

/** How each kind of destination makes folders and shows what has arrived. */
export const processors = {
  disk: processor({
    space: () => driveSpace,
    createDir(place, task, isRepair) {
      // A folder whose task has a parent lies inside an uploaded folder and gets 3, one without
      // gets 2. A repair wins over both and gets 1.
      const ownType = task.getParent() ? CreateType.INSIDE_UPLOAD : CreateType.TOP_OF_UPLOAD;
      const createType = isRepair ? CreateType.REPAIR : ownType;
      return diskServices('PERSON').createDir({ ...place, createType });
    },
  }),
  safebox: processor({
    space: () => spaceOf('safebox'),
    createDir: ({ pdirKey, ppdirKey, dirName }) =>
      spaceOf('safebox').createDir({ dirKey: pdirKey, pdirKey: ppdirKey }, dirName, 'merge'),
  }),
  sharedir: processor({
    space: (task) => groupSpace(task.getExtraInfo()!.owner!),
    // A repair is no part of a batch, so it sends no batch info.
    createDir: (place, task, isRepair) =>
      shareServices('PERSON').createShareDirSubDir({
        ...place,
        owner: task.getExtraInfo()!.owner!,
        batchInfo: isRepair ? undefined : task.getBatchInfo(),
      }),
  }),
  team: processor({
    space: (task) => teamSpace(task.getExtraInfo()!.team_uin!),
    createDir: (place, task, isRepair) =>
      driveOf(task.getExtraInfo()?.team_uin).createDir({
        ...place,
        batchId: task.getBatchInfo().batch_id,
        createType: isRepair ? CreateType.REPAIR : CreateType.TOP_OF_UPLOAD,
      }),
  }),
  zvNote: noteProcessor,
};

function processor(destination: Destination): UploadProcessor {
  return {
    async createDir(task, dirNode, isRepair) {
      const place = placeOf(dirNode);
      try {
        // The list shows it, and two uploads may need the same folder.
        const item = await unasked(() => destination.createDir(place, task, isRepair));
        // Reached only when the request succeeded; a failure goes to the catch and announces
        // nothing.
        announce({ space: destination.space(task), into: place.pdirKey, item });
        return item;
      } catch (error) {
        const { ret, msg } = toErrorInfo(error);
        const category = task.getFileNode().getCategory();
        logger.log(`${category} createdir in ${place.pdirKey} fail: ret: ${ret} msg: ${msg}`);
        // Thrown on after logging, so the caller still learns that there is no folder to upload
        // into.
        throw error;
      }
    },

    handleUploadDone(task) {
      const item = task.getPreUploadInfo()?.common_upload_rsp;
      const space = destination.space(task);
      const into = task.getFileNode().getPdirKey();
      announce({ space, into, item });
      // The list still shows the other one as it was.
      if (task.hasMissedReplaced()) store.view(space.home.alias).dispatch('relistSoon', into);
      if (task.hasKeptBoth()) tellOfBoth(task, space);
      store.dispatchIfLoaded('manager/refreshSpaceFlowInfo');
    },

    handleUploadError(task) {
      const { noSpaceLeft, teamSpaceFull } = resultCodes;
      const { ret } = task.getErrorInfo();
      // Only these two codes mark the space as full; after any other failure the store stays as it
      // is.
      if (ret !== noSpaceLeft && ret !== teamSpaceFull) return;
      store.commitIfLoaded('manager/setSpaceNotEnough', true);
      store.dispatchIfLoaded('manager/refreshSpaceFlowInfo');
    },
  };
}

function placeOf(folder: FileNode) {
  return {
    pdirKey: folder.getPdirKey(),
    ppdirKey: folder.getPPdirKey(),
    dirName: folder.getName(),
  };
}
