/*
 * Turns files chosen in a dialog, dropped on the page or held by a form's input into upload nodes.
 * The dialogs share `choose`, which hands over a plain array; the handlers call the "before" hook
 * with the raw files, build the nodes and pass them to the "after" hook. Folders come first in
 * each hook's arguments, loose files second.
 */
import { support } from '../support';
import { createApp } from 'vue';
import { uploadConfig } from '../uploadConfig';
import { UploadFileNode } from '../uploadFileNode';
import DndOverlay from './DndOverlay.vue';
import { buildFolderTree, fileNodeOf } from './nodes';
import { readDrop } from './readDrop';

/** The ways in for local files. All of them report through the hooks of the settings. */
export const filePicker = { selectFile, selectFolder, dndInit };

function selectFile(): void {
  // Without slicing, the page's own input is taken whole, to be sent with a form.
  if (!support.sliceUpload()) return takeFormInput();
  choose('multiple', (files) => {
    uploadConfig.beforeSelect?.([], files);
    const nodes = files.map((file) => fileNodeOf(file));
    uploadConfig.afterSelect?.([], nodes);
  });
}

function selectFolder(): void {
  choose('webkitdirectory', (files) => {
    uploadConfig.beforeSelect?.(files, []);
    uploadConfig.afterSelect?.(buildFolderTree(files), []);
  });
}

/**
 * The settings are read once, here, so they must be in place before the call.
 */
function dndInit(): void {
  const { dndEnable, dndCt } = uploadConfig;
  if (!dndEnable || !support.dndUpload()) return;
  // An id that finds no element falls back to the body, as does a missing setting.
  const container = typeof dndCt === 'string' ? document.getElementById(dndCt) : dndCt;
  const holder = (container ?? document.body).appendChild(document.createElement('div'));
  createApp(DndOverlay, { onDndUpload: readDrop }).mount(holder);
}

function choose(kind: 'multiple' | 'webkitdirectory', take: (files: File[]) => void): void {
  const input = document.createElement('input');
  input.type = 'file';
  input[kind] = true;
  Object.assign(input.style, { position: 'absolute', left: '-999px' });
  // The input stays in the document while the dialog is open, and either outcome takes it out.
  input.addEventListener('cancel', () => input.remove());
  input.addEventListener('change', () => {
    input.remove();
    take([...(input.files ?? [])]);
  });
  document.body.append(input);
  input.click();
}

function takeFormInput(): void {
  const input = document.getElementById(uploadConfig.formInputCt)?.querySelector('input');
  if (!input) return;
  uploadConfig.beforeSelect?.([], [input]);
  // Browsers put a made-up folder before the name: "C:\fakepath\a.txt" gives "a.txt". The size
  // isn't looked up on this way, so the node gets 0.
  const filename = input.value.split(/[\\/]/).at(-1) ?? '';
  const file_id = `__upload_file__${filename}`;
  const node = new UploadFileNode({ file_id, filename, file_size: 0, tempcreate: true });
  const form = document.createElement('form');
  // A form leaves out fields that have no name.
  input.name ||= 'file';
  // This moves the input out of the page, with the choice it holds.
  form.append(input);
  node.setRawForm(form);
  uploadConfig.afterSelect?.([], [node]);
}
