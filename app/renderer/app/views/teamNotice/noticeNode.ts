import { shallowReactive } from 'vue';
import type { TeamNotice } from '@protocol';
import type { ListItem } from '@shared/model/listItem';

/** A notice in the list. Reactive. */
export class NoticeNode implements ListItem {
  constructor(private record: TeamNotice) {
    return shallowReactive(this);
  }

  getId(): string {
    return String(this.record.notice_id);
  }
  getName(): string {
    return this.record.notice_desc ?? '';
  }
  getTime(): number {
    return this.record.notice_mtime ?? 0;
  }
  getOriData(): TeamNotice {
    return this.record;
  }
  /** Once it is decided it says how. */
  update(newer: NoticeNode): void {
    this.record = newer.record;
  }
  /** There is nothing left to decide, though the list has still to tell how it was done. */
  decide(): void {
    this.record = { ...this.record, to_be_processed: false };
  }
  isSelected(): boolean {
    return false;
  }
  setSelected(): void {}
}
