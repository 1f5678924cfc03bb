/** White letters can be read on each of them. */
const colours = ['#245eeb', '#14804a', '#b4540a', '#7a45d1', '#c2366b', '#0b7a8a'];

/** The ground of the first letter that stands for a person without a picture: one colour for a name, on every page. */
export function personColour(name: string): string {
  const mark = [...name].reduce((all, letter) => (all * 7 + letter.codePointAt(0)!) % 101, 0);
  return colours[mark % colours.length]!;
}
