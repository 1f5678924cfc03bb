/** Milliseconds that a line should need for the bytes of a request at most. */
const LONGEST = 5_000;
/** Milliseconds that the next request takes at most, even if the line alone was to blame for the last one. */
const MOST_RISKED = 30_000;
const [FIRST, LEAST] = [64 << 10, 16 << 10];

/**
 * How much goes up in one request, by what the line takes. On a slow one, which many blocks share, whole
 * ones would last so long that it can't be told from a dead line, and hold up every command. A service that
 * answers slowly is no reason for smaller ones: each of them would wait as long.
 */
export class Portions {
  size = FIRST;
  /** Milliseconds that a request takes however little it brings. */
  private answering = 0;

  /** So many bytes have arrived. */
  took(milliseconds: number, bytes: number): void {
    const isSizeToBlame = bytes > LEAST || (bytes > 0 && milliseconds <= LONGEST);
    this.answering = isSizeToBlame ? Math.min(this.answering, milliseconds) : milliseconds;
    const sending = Math.max(milliseconds - this.answering, (milliseconds * LONGEST) / MOST_RISKED);
    // What is smaller, and quick, says nothing of the line.
    if (bytes < this.size && sending <= LONGEST) return;
    this.size = Math.max(LEAST, Math.floor((bytes * LONGEST) / sending));
  }

  failed(milliseconds: number): void {
    if (milliseconds > LONGEST) this.size = LEAST;
  }
}
