/** The client's font, for pages that don't have its style sheets. Where people's own words stand, `signFace` goes with it. */
export const textFont =
  "signs, -apple-system, 'Segoe UI', 'PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC', system-ui, sans-serif";

/** In Chinese fonts the bullets of a password are specks, and the apostrophe of "it’s" is as wide as two letters. */
export const signFace =
  "@font-face { font-family: signs; src: local('DejaVu Sans'); unicode-range: U+2018-2019, U+2022 }";
