import type { CommandCaller } from '../commandCaller';
import type { DriveLists } from '../driveLists';

/** What the operations of the core SDK work with. */
export interface CoreContext {
  caller: CommandCaller;
  lists: DriveLists;
}
