/*
 * Connects elements to dragging: the window's own items are moved into folders or let out of the
 * window, and local files are handed to the upload. `startDrag` puts the items into
 * `draggedItems`, `hover` and `drop` ask `targetOf` which folder would take them, and `drop` emits
 * an event that leaves the work to others. The items are kept in module state because a page can
 * read a drag's types before the drop, but not its data. The listeners on `document` look for
 * files that the browser doesn't tell of, and refuse drops wherever `hover` hasn't stopped the
 * event first.
 */
import type { Directive } from 'vue';
import { emitter } from '@core/emitter';
import { here, spaceAt, type Place } from '@core/place';
import type { LocalItems } from '@core/windowEvents';
import type { DragdropBinding } from '@kit';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { takesItems } from '../upload/destinations';
import { letOut } from './dragOut';
import { showDragPointer } from './dragPointer';
import { clearHighlight, highlight } from './highlight';

/** Marks a drag of the window's own items: text or a link from elsewhere has no files either. */
const OWN_ITEMS = 'application/x-zyvo-items';
/** A folder's row takes a drop in this share of the window's width; beyond it the open folder does. */
const ROW_SHARE = 0.6;

/** These have no folders: the user is asked where files go that are dropped on them. */
const LIBRARIES = ['doc', 'photo', 'video', 'audio', 'time'];
/**
 * Stands for a target that the user has yet to name; `drop` passes it on as undefined.
 */
const ASK = 'ask';

let draggedItems: readonly FileNode[] = [];
/** Of a drag with very many files the browser tells nothing. They must be asked for before the drop. */
let untoldPaths: Promise<string[]> | undefined;
/**
 * The listeners are added once but must see the binding of the latest render, so they look it up
 * here and `updated` replaces it.
 */
const bindings = new WeakMap<HTMLElement, DragdropBinding>();

export const vDragdrop: Directive<HTMLElement, DragdropBinding> = {
  mounted(element, { value }) {
    // This and `dropEnable` are read at mounting alone: a later change adds or removes no
    // listener. `dragEnable` is asked at each press and drag.
    if (!value.draggble) return;
    bindings.set(element, value);
    const binding = () => bindings.get(element)!;
    element.addEventListener('mousedown', (event) => guardPress(event, binding()));
    element.addEventListener('dragstart', (event) => startDrag(event, binding()));
    element.addEventListener('dragend', endDrag);
    if (!value.dropEnable) return;
    element.addEventListener('dragenter', (event) => hover(event, element, binding()));
    element.addEventListener('dragover', (event) => hover(event, element, binding()));
    element.addEventListener('dragleave', leave);
    element.addEventListener('drop', (event) => drop(event, binding()));
  },
  updated: (element, { value }) => void bindings.set(element, value),
};

// Captures, because `hover` stops the event from bubbling and a drag may enter the window right
// over an element that takes drops.
document.addEventListener('dragenter', lookForUntoldFiles, true);

/** Outside the elements that take drops, the window refuses them. */
document.addEventListener('dragover', (event) => {
  // Fields keep the browser's own handling, so that text can still be dropped into them.
  if (event.dataTransfer && !isField(event.target)) event.dataTransfer.dropEffect = 'none';
  clearHighlight();
});

function lookForUntoldFiles({ relatedTarget, dataTransfer }: DragEvent): void {
  // Set when the drag passes from one element to another; only its entry into the window starts a
  // new lookup.
  if (relatedTarget) return;
  const isTold = !dataTransfer || dataTransfer.types.length > 0;
  const paths = isTold ? undefined : bridge().clipboard?.draggedFiles();
  untoldPaths = paths;
  void paths?.then(({ length }) => {
    // An empty answer means that no files are dragged. A newer drag may have put its own promise
    // here meanwhile, which an old answer must not clear.
    if (length === 0 && untoldPaths === paths) untoldPaths = undefined;
  });
}

function mayDrag({ dragEnable, dragResumeCallback }: DragdropBinding): boolean {
  return dragEnable || Boolean(dragResumeCallback?.());
}

/** A press that may become a drag draws no selection rectangle. */
function guardPress(event: MouseEvent, binding: DragdropBinding): void {
  if (mayDrag(binding)) event.stopPropagation();
}

function startDrag(event: DragEvent, binding: DragdropBinding): void {
  event.stopPropagation();
  // An empty list refuses the drag, as does a single item that is being downloaded or isn't
  // created yet.
  const items = mayDrag(binding) && !isField(event.target) ? binding.dragCallback() : [];
  const isRefused =
    items.length === 0 || items.some((item) => item.isDownloading() || item.isTempcreate());
  if (isRefused || !event.dataTransfer) return event.preventDefault();
  // Set only after the refusals: a cancelled dragstart is followed by no dragend that would empty
  // it again.
  draggedItems = items;
  event.dataTransfer.setData(OWN_ITEMS, 'items');
  letOut(event, [...items], here());
  showDragPointer(event.dataTransfer, items);
}

function endDrag(): void {
  draggedItems = [];
  clearHighlight();
}

function hover(event: DragEvent, element: HTMLElement, binding: DragdropBinding): void {
  // Without this the browser allows no drop here. Stopping the event keeps the listener on
  // `document` from setting the effect back to none.
  event.preventDefault();
  event.stopPropagation();
  const target = targetOf(event, binding);
  const effect = carries(event, OWN_ITEMS) ? 'move' : 'copy';
  if (event.dataTransfer) event.dataTransfer.dropEffect = target ? effect : 'none';
  if (!target) clearHighlight();
  else if (binding.isShortcut) highlight(element);
  else highlight(target === binding.item?.() ? element.closest('[data-select-item]') : null);
}

function leave(event: DragEvent): void {
  // Between two elements the next dragenter moves the mark, so it is cleared only when the drag
  // leaves the window.
  if (!event.relatedTarget) clearHighlight();
}

function drop(event: DragEvent, binding: DragdropBinding): void {
  event.preventDefault();
  event.stopPropagation();
  const place = here();
  // Target and items are taken before `endDrag`, which empties the list that both depend on.
  const target = targetOf(event, binding, place);
  const items = [...draggedItems];
  endDrag();
  if (!target) return;
  if (target !== ASK && carries(event, OWN_ITEMS)) {
    emitter.emit('operator:action', 'moveTo', items, target, { ...place, isDropped: true });
    return;
  }
  const upload = (items: LocalItems) =>
    emitter.emit('upload:dndUpload', target === ASK ? undefined : target, items, place);
  const files = [...event.dataTransfer!.files];
  if (files[0]) {
    const paths = window.remoteRequire('desktop').filePaths(files);
    upload({ first: files[0].name, count: files.length, paths });
  } else {
    // The system's answer may come after the drop. The upload still goes to the target and place
    // that were taken at the drop.
    void untoldPaths?.then((paths) => {
      if (paths[0]) upload({ first: paths[0], count: paths.length, paths });
    });
  }
}

/** The folder that would take the drop. */
function targetOf(
  event: DragEvent,
  binding: DragdropBinding,
  place = here(),
): FileNode | typeof ASK | undefined {
  // Holds while the lookup is still running too, so such a drag counts as files until an empty
  // answer comes.
  const isUntold = untoldPaths && event.dataTransfer?.types.length === 0;
  const bringsFiles = isUntold || (carries(event, 'Files') && !carries(event, OWN_ITEMS));
  if (bringsFiles && LIBRARIES.includes(place.mod) && !binding.isShortcut) return ASK;
  if (!place.folder) return undefined;
  const item = binding.item?.();
  // In a window 1000 pixels wide a row takes drops up to x = 600, and from 601 on the open folder
  // does. Tiles and shortcuts take them at any x.
  const isInReach =
    binding.isTile || binding.isShortcut || event.clientX <= ROW_SHARE * window.innerWidth;
  const folder = item?.isDir() && !item.isTempcreate() && isInReach ? item : undefined;
  // A shortcut stands for its own folder alone, so it never falls back to the open one.
  if (binding.isShortcut && !folder) return undefined;
  if (!carries(event, OWN_ITEMS)) {
    const target = folder ?? place.folder;
    return bringsFiles && takesItems(target, place) ? target : undefined;
  }
  // Own items don't fall back to the open folder either: without a folder that may take them the
  // drop is refused.
  return folder && mayMoveInto(folder, place) ? folder : undefined;
}

function mayMoveInto(folder: FileNode, place: Place): boolean {
  // The first item speaks for all of them on space, team and parent folder. With no items there is
  // no space, and the answer is no.
  const [first] = draggedItems;
  const space = first && spaceAt(place, first);
  if (!space?.move || space.objectionTo?.(folder, '移动到', draggedItems)) return false;
  if (first.isBelongTeam() && !draggedItems.every((item) => item.hasTeamAuth('COPY_MOVE')))
    return false;
  // Refuses the folder in which the items already are, and a folder that is itself being dragged.
  return first.getPdirKey() !== folder.getId() && !draggedItems.includes(folder);
}

function carries(event: DragEvent, type: string): boolean {
  return event.dataTransfer?.types.includes(type) ?? false;
}

function isField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}
