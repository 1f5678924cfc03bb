import { createApp, defineAsyncComponent } from 'vue';
import '@static/styles/index.css';
import { fakeBridge } from '@bridge/fake';
import '@shared/ui/icons/fileTypeIcons';

/** Shows one scene of the main window's components: `?scene=List`. */
const scenes = import.meta.glob('./scenes/*.vue');
const name = new URLSearchParams(location.search).get('scene') ?? 'List';
const scene = scenes[`./scenes/${name}.vue`];
if (!scene) throw new Error(`No scene ${name}`);

// The window's modules read the bridge while they load.
window.ZyvoJSBridge = fakeBridge({
  'relq.loadMainProto': () => {},
  'relq.invoke': () => new Promise(() => {}),
}).bridge;
const { kitPlugin } = await import('@kit');
const { sampleRouter, sampleStore } = await import('./sampleWindow');

createApp(defineAsyncComponent(scene as never))
  .use(kitPlugin)
  .use(sampleStore())
  .use(sampleRouter())
  .mount('#app');
