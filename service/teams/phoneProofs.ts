const LIFETIME = 10 * 60 * 1000;

/** Who has shown that a team's present phone number is theirs, and so may change it once, soon. */
export class PhoneProofs {
  private readonly given = new Map<string, number>();

  constructor(private readonly now: () => number) {}

  /** After a right code. */
  give(uin: number, team: number): void {
    this.given.set(`${uin} ${team}`, this.now());
  }

  /** Answers whether there was one that still held. */
  use(uin: number, team: number): boolean {
    const given = this.given.get(`${uin} ${team}`);
    this.given.delete(`${uin} ${team}`);
    return given !== undefined && Math.abs(this.now() - given) < LIFETIME;
  }
}
