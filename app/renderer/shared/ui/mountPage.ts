import '@static/styles/index.css';
import { createApp, type Component } from 'vue';
import './icons/fileTypeIcons';
import { dialogsPlugin } from './dialogs/mountAtPageEnd';
import { showCutTexts } from './showCutTexts';

/** Starts the page of a secondary window: the shared styles, and its root on the element of that id. */
export function mountPage(root: Component, elementId: string): void {
  showCutTexts();
  const element = document.getElementById(elementId)!;
  element.style.height = '100%';
  createApp(root).use(dialogsPlugin).mount(element);
}
