/*
 * Registers the drive's module and navigation guard, then exports its view.
 */
import { register } from './register';
import ZvDisk from './ZvDisk.vue';

register();

export default ZvDisk;
