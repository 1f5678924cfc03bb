/*
 * Registers the safebox module when first imported, and exports the page.
 */
import { register } from './register';
import ZvSafebox from './ZvSafebox.vue';

register();

export default ZvSafebox;
