/*
 * Puts together the stylesheet of the service's pages as one string. The font and the common look
 * come from elsewhere, and three small drawings are built in as data URLs, so they need no
 * requests of their own. Order matters: `commonStyle` stands early, so later rules of equal weight
 * win over it, and the rules for narrow screens come last for the same reason. Much of the layout
 * depends on content by `:has`: a page with `.brand` becomes a card on grey, narrower if it holds
 * a text area or a `.narrow` block. Up to 600px, rows of files turn into grids of two lines.
 */
import { textFont } from '@base/textFont';
import { commonStyle } from './clientLook';

/**
 * Makes a CSS `url()` of one SVG path. `path` becomes its `d`, and `ways` are further attributes
 * of the `svg` element. The value stands in double quotes, so both arguments may use single quotes
 * only. A `#` would begin the fragment of the URL, so colours must be written with `%23`. As
 * nothing is filled, `ways` has to name a stroke colour, or nothing is seen. There is no width or
 * height, so the drawing takes its size from the place where it is used.
 */
const drawn = (path: string, ways: string) =>
  `url("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' fill='none' stroke-linecap='round' stroke-linejoin='round' ${ways}><path d='${path}'/></svg>")`;
/**
 * The hook runs from (20, 6) down to (9, 17) and then, by the relative step of -5 and -5, up to
 * (4, 12). Its corners thus lie within a square of 24 units, and both users of it set their
 * `viewBox` around that square.
 */
const CHECK = 'M20 6 9 17l-5-5';
/**
 * For ticked checkboxes, white on their blue ground. The `viewBox` goes from -2 to 26 and so
 * leaves 2 units around the square of 24. The box is 16px wide with a border of 1px, which leaves
 * 14px for 28 units: half a pixel each, so the stroke of 4 is drawn 2px thick. A change of the
 * box's size changes the thickness as well.
 */
const check = drawn(CHECK, "viewBox='-2 -2 28 28' stroke='white' stroke-width='4'");
/**
 * The same hook for the chosen entry in an open list of choices, where the ground is light, hence
 * in blue: `%23245eeb` is `#245eeb`, the colour of links and primary buttons. It fills 16px
 * without a border, so a unit is about 0.57px and the stroke of 2.5 comes to some 1.4px. The rule
 * for `::checkmark` moves it behind the text, to the right edge.
 */
const tick = drawn(CHECK, "viewBox='-2 -2 28 28' stroke='%23245eeb' stroke-width='2.5'");
/**
 * The arrow of a select, in place of the browser's own, which `::picker-icon` hides. It goes from
 * (7.25, 8.75) to (10, 11.5) and up again to (12.75, 8.75), so it is centred across the 20 units.
 * Drawn at 20px, one unit is one pixel. It stands 12px from the right edge, and the select's right
 * padding of 34px covers these 12 and the 20 of the picture, with 2 left before the text. Whoever
 * changes one of these numbers must adapt the others.
 */
const arrow = drawn(
  'm7.25 8.75 2.75 2.75 2.75-2.75',
  "viewBox='0 0 20 20' stroke='%231d2129' stroke-width='1.5'",
);

/** The client's look, for all pages of the service. */
export const siteStyle = `
* { box-sizing: border-box }
body { margin: 0; background: #fff; color: #1d2129; font: 14px/22px ${textFont};
  overflow-wrap: anywhere }
body:has(.brand) { background: #f4f5f7 }
a { color: #245eeb; text-decoration: none; cursor: pointer }
h1, p { margin: 0 }
h1 { font-size: 18px; line-height: 26px }
:is(main, form) > h1 + p { margin-top: 8px }
h2 { margin: 28px 0 4px; font-size: 15px }
h2 + p { color: #4e5969 }
:focus-visible { outline: 2px solid #245eeb; outline-offset: 1px }
${commonStyle}
.brand, .brand + main { width: calc(100% - 32px); max-width: 960px; margin: 0 auto }
.brand a { display: inline-flex; flex: none; align-items: center; gap: 10px; margin: 18px 0; color: inherit;
  font-size: 18px; font-weight: 600 }
.brand span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
.brand + main { margin-bottom: 32px; padding: 24px 28px 28px; border: 1px solid #e5e8ef;
  border-radius: 12px; background: #fff }
.brand + main:has(textarea) { max-width: 640px }
.brand + main:has(.narrow, > .mark) { max-width: 420px }
.brand + main > .mark, .mark + h1 { margin-inline: auto; text-align: center }
.panel { display: flex; flex-direction: column; max-width: 640px; min-height: 100vh; margin: 0 auto;
  padding: 4px 20px 20px }
.panel:has(.mark) { align-items: center; gap: 8px; padding: 32px 32px 20px; text-align: center }
.panel > form { display: flex; flex: 1; flex-direction: column }
.panel h2 { margin-top: 14px }
.panel .own-title { display: none }

.mark { flex: none; width: 48px; margin-bottom: 4px; border-radius: 50%; background: #e4ecff;
  color: #245eeb; font: 700 24px/48px sans-serif }
.avatar { flex: none; width: 48px; border-radius: 50%; color: #fff; font-size: 20px; font-weight: 600;
  line-height: 48px; text-align: center }
.greeting { display: grid; justify-items: center; gap: 4px; padding: 8px 0; text-align: center;
  text-wrap: balance }
.greeting > img { margin-bottom: 8px }
.greeting a { white-space: nowrap }
.greeting .box { width: 100% }
.mark.alert { background: #fdecec; color: #c9353a }
.mark.done { background: #e9f9f0; color: #14804a }
.centred { display: grid; justify-items: center; gap: 8px; padding: 12px 0 4px; text-align: center;
  text-wrap: balance }
.centred > :is(.field, .problem, button, .button) { width: 100%; text-align: left }
.centred > .button { margin-top: 12px }
.centred > .button + .button { margin-top: 0 }
.centred > .problem { margin: -8px 0 }
.quiet { color: #626b79 }
/* It is seen beside a long list, too, above the address that browsers show there. */
.keep-downloads { position: sticky; bottom: 0; padding: 10px 0 28px; background: #fff }
@media (hover: none) and (pointer: coarse) { .on-computer { display: none !important } }
@media not ((hover: none) and (pointer: coarse)) { .on-phone { display: none !important } }
.written { white-space: pre-wrap }
.empty { padding: 72px 0; color: #626b79; text-align: center }
.problem { min-height: 28px; padding: 4px 0; color: #c9353a; font-size: 12px; line-height: 20px }
.row { display: flex; align-items: center; gap: 10px }
.row.apart { justify-content: space-between }
.row.end { justify-content: flex-end }
.row.middle { justify-content: center }
.stack { display: grid; gap: 8px; width: 100% }
summary { padding: 8px; color: #245eeb; list-style: none; cursor: pointer }
details form { text-align: left }
.foot { margin-top: auto }
.block { margin-top: 20px }
.tabs { gap: 24px }
.tabs + form { margin-top: 20px }
.tabs a { color: #626b79 }
.tabs [aria-current] { color: #1d2129; font-weight: 600; text-decoration: underline 2px #245eeb;
  text-underline-offset: 8px }
.path { flex-wrap: wrap; gap: 6px; font-size: 15px }
.path h1 { font-size: 15px }
.path a::after { margin-left: 6px; content: '›' / '' }
.box { padding: 12px 16px; border-radius: 8px; background: #f5f7fa }
.meter { width: 100%; height: 6px; margin: 8px 0; border-radius: 3px; background: #e0e3ea }
.meter i { display: block; height: 100%; border-radius: 3px; background: #245eeb }
.meter.over i { background: #e5484d }

button, .button { display: inline-flex; flex: none; align-items: center; justify-content: center;
  height: 36px; padding: 0 12px; border: 1px solid #e5e8ef; border-radius: 8px; background: #fff;
  color: #1d2129; font: inherit; white-space: nowrap; cursor: pointer }
button:hover, .button:hover { background: #f5f7fa }
.primary { border-color: transparent; background: #245eeb; color: #fff }
.primary.primary:hover { background: #316af0 }
.danger, .danger:hover { border-color: transparent; background: #c9353a; color: #fff }
button:disabled { opacity: 0.45; pointer-events: none }
[aria-busy] button { opacity: 0.6; cursor: progress }
.field { display: grid; gap: 4px; margin-top: 12px; color: #4e5969 }
.field > :is(input, textarea, select) { width: 100%; min-height: 36px; padding: 6px 12px;
  border: 1px solid #e5e8ef; border-radius: 8px; background: #fff; color: #1d2129; font: inherit;
  resize: none }
.field > :is(input, textarea, select):hover { border-color: #c9cdd8 }
.field > :is(input, textarea, select):focus { border-color: #245eeb; outline: 2px solid #e4ecff;
  outline-offset: 0 }
.field > select { appearance: none; appearance: base-select; align-items: center; padding-right: 34px;
  background: ${arrow} right 12px center / 20px no-repeat #fff; cursor: pointer }
::picker-icon { display: none }
::picker(select) { appearance: base-select; margin: 4px 0; padding: 6px; border: 1px solid #e5e8ef;
  border-radius: 10px; box-shadow: 0 8px 28px rgb(29 33 41 / 14%), 0 1px 3px rgb(29 33 41 / 8%) }
option { align-items: center; min-height: 32px; padding: 5px 10px; border-radius: 6px }
option:is(:hover, :focus-visible) { background: #f2f3f8; outline: none }
::checkmark { order: 1; width: 16px; height: 16px; margin-left: auto; background: ${tick}; content: '' }
::placeholder { color: #626b79 }
[type='checkbox'] { flex: none; width: 16px; height: 16px; margin: 0; border: 1px solid #c9cdd8;
  border-radius: 4px; background: #fff; appearance: none }
[type='checkbox']:checked { border-color: #245eeb; background: #245eeb ${check} }

table { border-collapse: collapse }
.files { width: 100%; margin-top: 12px }
.files :is(th, td) { padding: 4px 8px; text-align: left }
.files th { color: #626b79; font-size: 13px; font-weight: 400 }
.files td { height: 52px }
.files td:first-child { border-radius: 8px 0 0 8px }
.files td:last-child { border-radius: 0 8px 8px 0 }
.files td:empty::before { content: '-' }
.files :is(th, td) + * { width: 120px; color: #626b79; white-space: nowrap }
.files .row { color: inherit }
.files td:nth-child(4) { text-align: right }
.files td:nth-child(4) a { padding: 8px; border-radius: 8px }
.files td:nth-child(4) a:hover { background: #e4ecff }
.files tbody tr:hover { background: #f5f7fa }
.files tr:has(:checked) { background: #eaf1ff }

@media (max-width: 600px) {
  .brand + main { margin-bottom: 24px; padding: 20px 16px }
  .brand + main :is(button, .button, .field > *) { min-height: 44px }
  .brand + main .field > :is(input, textarea, select) { font-size: 16px }
  .files thead { display: none }
  .files, .files tbody { display: block }
  .files tr { display: grid; grid-template: auto auto / auto 1fr auto; align-items: center;
    gap: 0 12px; padding: 8px 0 }
  .files td { height: auto; padding: 0 }
  .files td:first-child { grid-column: 1 / 3 }
  .files :is(td:nth-child(2), td:nth-child(3)) { grid-row: 2; width: auto; font-size: 12px;
    line-height: 18px }
  .files td:nth-child(2) { margin-left: 38px }
  .files td:has([type='checkbox']) + td { margin-left: 64px }
  .files td:nth-child(4) { grid-area: 1 / 3 / 3; width: auto }
  .files td:nth-child(4) a { display: inline-block; padding: 11px 8px }
  .files td:empty { display: none }
}
`;
