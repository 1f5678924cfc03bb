/**
 * Styles the drop zone and the rows of sent files, steered by classes that the script sets:
 * `is-over` while files are dragged over the page, `is-done` and `is-failed` once a row has its
 * outcome, which also hides the meter. Rows and `.asking` need their own rules for `[hidden]`,
 * since a `display` set here overrides the browser's default for that attribute. The file input is
 * made tiny and transparent instead of hidden, so that it can still take the keyboard focus.
 */
export const dropStyle = `
.drop { position: relative; display: grid; justify-items: center; gap: 10px; margin-top: 16px;
  padding: 28px 16px; border: 1px dashed #9db9ff; border-radius: 12px; background: #f8faff;
  cursor: pointer; transition: background 120ms ease-out }
.drop:hover, .drop.is-over { border-color: #245eeb; background: #eaf1ff }
.drop:has(:focus-visible) { outline: 2px solid #245eeb; outline-offset: 1px }
.drop input { position: absolute; width: 1px; height: 1px; opacity: 0 }
.drop svg { width: 36px; fill: none; stroke: #245eeb; stroke-width: 1.5; stroke-linecap: round;
  stroke-linejoin: round }
.asking { display: flex; flex-wrap: wrap; align-items: center; justify-content: space-between;
  gap: 8px; margin-top: 8px; color: #9a5500 }
.asking[hidden] { display: none }
.sent { margin: 4px 0 0; padding: 0; list-style: none }
.sent li { display: flex; flex-wrap: wrap; align-items: center; gap: 0 12px; min-height: 52px;
  padding: 8px 0; border-bottom: 1px solid #e5e8ef }
.sent .name { flex: 1; min-width: 0 }
.sent .state { color: #626b79; font-size: 13px }
.sent button { height: 28px; padding: 0 10px; font-size: 13px }
.sent .meter { height: 4px; margin: 4px 0 0 }
.sent .meter i { width: 0; transition: width 120ms ease-out }
.sent .is-done .state { color: #14804a }
.sent .is-failed .state { color: #c9353a }
.sent :is([hidden], .is-done .meter, .is-failed .meter) { display: none }
@media (max-width: 600px) { .drag-hint { display: none } }
`;
