/** Whether version a is below version b; both are dotted numbers and a missing part counts as 0. */
export function isBelow(a: string, b: string): boolean {
  if (!a || !b) throw new Error('invalid version');
  const [left, right] = [a, b].map((version) => String(version).split('.').map(Number)) as [
    number[],
    number[],
  ];
  for (let place = 0; place < Math.max(left.length, right.length); place++) {
    const [mine, other] = [left[place] ?? 0, right[place] ?? 0];
    if (mine !== other) return mine < other;
  }
  return false;
}
