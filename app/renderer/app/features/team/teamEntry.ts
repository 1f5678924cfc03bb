import { shallowReactive } from 'vue';

interface EntryOptions {
  renaming?: boolean;
  tempname?: string;
}

/** What members and groups share, so that one list can hold both. Reactive. */
export abstract class TeamEntry<Record extends EntryOptions & { auth_level?: number }> {
  private authLevel: number | undefined;
  private renaming: boolean;
  private tempname: string;
  private selected = false;

  constructor(
    private readonly record: Record,
    private name: string,
  ) {
    this.authLevel = record.auth_level;
    this.renaming = record.renaming ?? false;
    this.tempname = record.tempname ?? '';
    return shallowReactive(this);
  }

  abstract isGroup(): boolean;

  /** The record that it was built from. */
  getOriData(): Record {
    return this.record;
  }
  getName(): string {
    return this.name;
  }
  setName(name: string): void {
    this.name = name;
  }
  /** One of the levels of `teamAuth`. */
  getAuthLevel(): number | undefined {
    return this.authLevel;
  }
  setAuthLevel(level: number): void {
    this.authLevel = level;
  }
  setRenaming(renaming: boolean): void {
    this.renaming = renaming;
  }
  isRenaming(): boolean {
    return this.renaming;
  }
  setTempname(name: string): void {
    this.tempname = name;
  }
  getTempname(): string {
    return this.tempname;
  }
  /** What is wrong with the name being typed; empty when nothing is. */
  checkTempname(): string {
    if (!this.tempname) return '文件名不能为空';
    if (this.tempname.length > 255) return '文件名不能超过255个字符';
    return /[:*?/"<>|]/.test(this.tempname) ? '文件名不能包含以下字符之一:*?/"<>|' : '';
  }
  setSelected(selected: boolean): void {
    this.selected = selected;
  }
  isSelected(): boolean {
    return this.selected;
  }
}
