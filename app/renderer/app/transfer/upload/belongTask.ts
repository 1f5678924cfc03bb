import { ParentTask, TaskState, type zvTask } from '../tasks';
import { recordBelongTask } from './records';

const SAFEBOX_GROUP_NAME = '保险箱';
/** All groups have this key, so the records hold at most one. */
const GROUP_KEY = '38D52D9B-0F0A-44F1-9F81-9E1923F85EAE';

export interface BelongInfo {
  name: 'safebox';
}

interface BelongOptions {
  belongInfo: BelongInfo;
  state?: TaskState;
}

/** The uploads into the safebox: one row of the transfer list, with a queue of its own. */
export class BelongTask extends ParentTask {
  private readonly belongInfo_: BelongInfo;

  constructor({ belongInfo, state }: BelongOptions) {
    super({
      name: SAFEBOX_GROUP_NAME,
      destPath: SAFEBOX_GROUP_NAME,
      bizType: 'belong',
      category: belongInfo.name,
      uniqueId: GROUP_KEY,
      state,
    });
    this.belongInfo_ = belongInfo;
    this.$on('subTaskChange', (child) => this.learnTime_(child));
  }

  getBelongInfo(): BelongInfo {
    return this.belongInfo_;
  }

  /** The child is queued at once, also when it comes from another group. */
  override addSubTask(child: zvTask): void {
    super.addSubTask(child);
    this.taskQueue_.addTask(child);
    this.learnTime_(child);
  }

  /** It was done when the last of its uploads was: later ones join it. */
  private learnTime_({ completeTime_ }: zvTask): void {
    if (completeTime_ > this.completeTime_) this.completeTime_ = completeTime_;
  }

  toRecord(): ReturnType<typeof recordBelongTask> {
    return recordBelongTask(this);
  }

  /** A group has nothing to prepare. */
  protected override enterState(state: TaskState, oldState: TaskState): void {
    super.enterState(state, oldState);
    if (state === TaskState.PENDING) this.resolve();
  }
}
