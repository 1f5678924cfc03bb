/*
 * Calls compileSooner first, then awaits runService at the top level.
 */
import { compileSooner } from '@base/compileSooner';
import { runService } from './program';

compileSooner();
await runService();
