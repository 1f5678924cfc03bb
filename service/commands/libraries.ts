/*
 * Lists, creates, renames and deletes the picture groups of a space, sets their covers and moves
 * pictures between them. The space comes from the request's head, and groups are looked up among
 * those that `groupsOf` finds for the caller, so a command needs the right to read before it asks
 * for the right to change. Moving runs in steps between which others may act, and therefore passes
 * on keys and looks up its files again.
 */
import { Library } from '@base/fileKinds';
import { resultCodes, type PicGroup } from '@protocol';
import { Refusal } from '../refusal';
import { FIRST_PICTURE_GROUP, type PictureGroup } from '../store/libraryFiles';
import { checkLength, isUnseen } from '../store/names';
import { findFile, requireFile, spaceOfHead } from './access';
import type { CommandContext, Commands } from './command';
import { mapInSteps } from './inSteps';
import { fileItem } from './items';

export const libraryCommands: Commands = {
  LibGetPicGroup(context) {
    return { groups: groupsOf(context).map((group) => groupRecord(context, group)) };
  },

  LibCreatePicGroup(context, request) {
    const name = request.group_name ?? '';
    checkGroupName(context, name);
    const number = context.store.libraries.addPictureGroup(spaceOfHead(context, 'change').id, name);
    return groupRecord(context, { number, name, pictures: 0, cover: undefined });
  },

  LibModPicGroup(context, request) {
    const group = requireOwnGroup(context, request.group_id);
    const name = request.dst_group_name ?? '';
    // Returned before the name check, which would find the group itself and call its name taken.
    if (name === group.name) return {};
    checkGroupName(context, name);
    context.store.libraries.renamePictureGroup(
      spaceOfHead(context, 'change').id,
      group.number,
      name,
    );
    return {};
  },

  LibDeletePicGroup(context, request) {
    const group = requireOwnGroup(context, request.group_id);
    context.store.libraries.removePictureGroup(spaceOfHead(context, 'change').id, group.number);
    return {};
  },

  LibSetGroupCover(context, request) {
    const group = requireGroup(context, request.group_id);
    const file = requireFile(context, 'change', request.file_id);
    // The group number alone is not enough: the file must lie in the picture library too.
    const isInGroup = file.library === Library.pictures && file.library_group === group.number;
    if (!isInGroup) throw new Refusal(resultCodes.noPicture);
    context.store.libraries.setCover(file.space, group.number, file);
    return {};
  },

  *LibBatchMovePicToGroup(context, request) {
    const group = requireGroup(context, request.dst_group_id);
    const { libraries } = context.store;
    // The first pass changes nothing, so a file that is no picture refuses the whole request
    // before any has moved. Files that are not found are left out.
    const keys = yield* mapInSteps(request.items, ({ file_id }) => {
      const file = findFile(context, 'change', file_id);
      if (file && file.library !== Library.pictures) throw new Refusal(resultCodes.noPicture);
      return file?.key;
    });
    // Only keys come from the first pass, since a file may have changed or gone between the steps.
    // One that is no longer a picture is passed over here instead of refusing the rest.
    const moved = yield* mapInSteps(keys, (key) => {
      const file = findFile(context, 'change', key);
      if (file?.library !== Library.pictures) return undefined;
      // Those before this one went to the first group with it.
      if (!libraries.hasPictureGroup(file.space, group.number)) {
        throw new Refusal(resultCodes.pictureGroupGone);
      }
      libraries.setGroup(file, group.number);
      return key;
    });
    // A group without a cover gets the last picture moved. It is looked up once more, because it
    // may have left the group since its own step.
    const last = findFile(context, 'change', moved.at(-1));
    if (last?.library_group === group.number && !libraries.hasCover(last.space, group.number)) {
      libraries.setCover(last.space, group.number, last);
    }
    return {};
  },
};

function groupsOf(context: CommandContext): PictureGroup[] {
  const { store, rights, caller } = context;
  const space = spaceOfHead(context, 'read').id;
  // The caller's sight goes along, so the groups are read as this caller may see them.
  return store.libraries.pictureGroups(space, rights.sightOf(caller, { space }));
}

function groupRecord(context: CommandContext, group: PictureGroup): PicGroup {
  return {
    group_id: group.number,
    group_name: group.name,
    total_count: group.pictures,
    file_item: group.cover && fileItem(context, group.cover),
  };
}

/**
 * A missing number matches no group and is answered like a deleted one.
 */
function requireGroup(context: CommandContext, number: number | undefined): PictureGroup {
  const group = groupsOf(context).find((candidate) => candidate.number === number);
  if (!group) throw new Refusal(resultCodes.pictureGroupGone);
  return group;
}

/** A group that its owner may rename and delete. */
function requireOwnGroup(context: CommandContext, number: number | undefined): PictureGroup {
  // Only renaming and deleting come through here. The first group can still get a cover and take
  // in pictures, as those commands use `requireGroup`.
  if (number === FIRST_PICTURE_GROUP) throw new Refusal(resultCodes.pictureGroupFixed);
  return requireGroup(context, number);
}

function checkGroupName(context: CommandContext, name: string): void {
  if (isUnseen(name)) throw new Refusal(resultCodes.nameEmpty);
  checkLength(name);
  // Compares exactly: next to a group "Trip", the name "trip" passes this check.
  if (groupsOf(context).some((group) => group.name === name)) {
    throw new Refusal(resultCodes.pictureGroupNameTaken);
  }
}
