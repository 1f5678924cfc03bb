export interface Color {
  r: number;
  g: number;
  b: number;
  a: number;
}

/** "#abc" or "#aabbcc" as the browser wants it. */
export function colorOf(text: string): Color | undefined {
  const digits = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(text)?.[1];
  if (!digits) return undefined;
  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const [r, g, b] = [0, 2, 4].map((start) => parseInt(full.slice(start, start + 2), 16));
  return { r: r!, g: g!, b: b!, a: 1 };
}
