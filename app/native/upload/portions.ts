/** Milliseconds that a request should take at most. */
const LONGEST = 5_000;
const [FIRST, LEAST] = [64 << 10, 16 << 10];

/**
 * How much goes up in one request, by what the line takes. On a slow one, which many blocks share, whole
 * ones would last so long that it can't be told from a dead line, and hold up every command.
 */
export class Portions {
  size = FIRST;

  /** So many bytes have arrived; none, if the request failed. */
  took(milliseconds: number, bytes: number): void {
    // What is smaller, and quick, says nothing of the line.
    if (bytes < this.size && milliseconds <= LONGEST) return;
    this.size = Math.max(LEAST, Math.floor((bytes * LONGEST) / milliseconds));
  }
}
