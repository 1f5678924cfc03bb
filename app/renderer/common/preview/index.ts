import { h, type Component } from 'vue';
import { FileNode } from '@shared/model/fileNode';
import { mountPage } from '@shared/ui/mountPage';
import { syncData } from './syncData';
import ZvCompress from './ZvCompress.vue';
import ZvDocument from './ZvDocument.vue';
import ZvImage from './ZvImage.vue';

const fileNode = new FileNode(syncData('fileItem') ?? {});
const view = viewOf(fileNode);
mountPage(() => view && h(view, { fileNode }), 'preview');

function viewOf(node: FileNode): Component | undefined {
  if (node.isDir()) return ZvImage;
  if (node.isPreviewDoc()) return ZvDocument;
  if (node.isCompress()) return ZvCompress;
  return undefined;
}
