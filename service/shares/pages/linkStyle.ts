/** The pages of a link, beside the site's look. */
export const linkStyle = `
.centred { display: grid; justify-items: center; gap: 8px; padding: 12px 0 4px; text-align: center }
.centred > :is(.field, .problem, button, .button) { width: 100%; text-align: left }
.centred > .button { margin-top: 12px }
.centred > .button + .button { margin-top: 0 }
.centred > .problem { margin: -8px 0 }
h1 { overflow-wrap: anywhere }

.sharer { flex-wrap: wrap; gap: 14px }
.sharer > div { flex: 1; min-width: 0 }
.sharer form { gap: 8px }
.choice { margin: 20px 0 12px }
.path { margin-top: 20px; font-size: 14px }
.path > * { overflow-wrap: anywhere }

.items { margin: 16px 0 0; padding: 4px 0 0; border-top: 1px solid #e5e8ef; list-style: none }
.items li { gap: 12px; min-height: 56px; padding: 6px 8px; border-radius: 8px }
.items li:hover { background: #f5f7fa }
.items .name { flex: 1; min-width: 0; gap: 12px; color: inherit }
.items .name:hover bdi { color: #245eeb }
.items .name > span:last-child { display: flex; flex: 1; align-items: center; min-width: 0 }
.items bdi { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
.items small { display: flex; gap: 12px; color: #626b79; font-size: 13px }
.items small > * { width: 96px; text-align: right }
.items .actions { justify-content: flex-end; width: 96px; gap: 4px }
.items .actions a { padding: 7px 8px; border-radius: 6px; white-space: nowrap }
.items .actions a:hover { background: #e4ecff }
.picture { position: relative; display: grid; flex: none; place-items: center; width: 40px; height: 40px }
.picture svg { width: 34px; height: 34px }
.picture img { position: absolute; inset: 0; width: 40px; height: 40px; border-radius: 6px; object-fit: cover }

@media (max-width: 640px) {
  .sharer form { display: grid; grid-template-columns: 1fr 1fr; width: 100% }
  .sharer form :is(.primary, :only-child) { grid-column: span 2; order: -1 }
  button, .button, .field > input { height: 44px }
  .field > input { font-size: 16px }
  .items li { gap: 4px; padding-inline: 0 }
  .items .name > span:last-child { flex-direction: column; align-items: stretch }
  .items small { font-size: 12px; line-height: 18px }
  .items small > *, .items .actions { width: auto }
  .items .actions a { padding-block: 11px }
}
`;
