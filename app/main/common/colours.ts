import { enviroment } from '@base/client/enviroment';

type Colour = readonly [red: number, green: number, blue: number];

/** Colours of development logs; in production the text stays as it is. */
export const yellow = coloured([255, 255, 0]);
export const green = coloured([0, 255, 0]);
export const lightblue = coloured([0, 125, 255]);

function coloured(colour: Colour): (text: string) => string {
  return (text) => (enviroment.devMode ? `\u001b[38;2;${colour.join(';')}m${text}\u001b[0m` : text);
}
