const FIRST_RADICAL = 0x2e80;

/** U+2E80 to U+2EF3, sixteen a line. Unicode's normal forms know only two of them. */
const supplement = [
  ...'⺀厂乛乚乙亻冂𠘨刀刂卜㔾小小兀尣',
  ...'尢𡯂巳幺彑彐忄心扌攵\u2e9a旡日月歺母',
  ...'民氵氺灬爫爫丬牛犭王𤴔目示礻𥫗糹',
  ...'纟罓罒㓁㓁𦉫羊𦍌𦍋耂肀聿肉𦥑艹艹',
  ...'艹虎衤覀西见角𧢲讠贝𧾷车辶辶辶邑',
  ...'钅長镸长门𨸏阝雨青韦页风飞食𩙿飠',
  ...'饣𩠐马骨鬼鱼鸟卤麦黄黾斉齐歯齿竜',
  ...'龙龜亀龟',
];

/** Its normal form is the traditional 戶, but fonts for simplified Chinese draw 户 with it. */
const DOOR = '\u2f3e';

/**
 * A font draws a radical and the character that looks like it with one shape, and many PDFs name the
 * radical for it. Nobody would find such a text by typing it.
 */
export function withoutRadicals(text: string): string {
  return text.replace(/[\u2e80-\u2fdf]/g, (radical) =>
    radical === DOOR
      ? '户'
      : (supplement[radical.charCodeAt(0) - FIRST_RADICAL] ?? radical.normalize('NFKC')),
  );
}
