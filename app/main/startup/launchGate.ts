const AT_START = 12;
const OPEN = 15;

export const LaunchFlag = { ready: 1, lock: 2 } as const;

/** Starts the launch once: when the platform is ready and the lock is held, in whichever order. */
export class LaunchGate {
  private value_ = AT_START;

  constructor(private readonly launch_: () => void) {}

  get value(): number {
    return this.value_;
  }

  add(flag: number): void {
    if (this.value_ & flag) return;
    this.value_ |= flag;
    if (this.value_ === OPEN) this.launch_();
  }
}
