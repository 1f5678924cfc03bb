import { createApp, defineAsyncComponent } from 'vue';
import '../../static/styles/index.css';
import { kitPlugin } from '../app/kit/plugin';
import { installFakeBridge } from './fakeBridge';

/** Shows one scene of the main window's components: `?scene=List`. */
const scenes = import.meta.glob('./scenes/*.vue');
const name = new URLSearchParams(location.search).get('scene') ?? 'List';
const scene = scenes[`./scenes/${name}.vue`];
if (!scene) throw new Error(`No scene ${name}`);

installFakeBridge();
createApp(defineAsyncComponent(scene as never))
  .use(kitPlugin)
  .mount('#app');
