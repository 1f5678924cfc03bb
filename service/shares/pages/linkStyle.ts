/** The pages of a link, beside the site's look. */
export const linkStyle = `
.sharer { flex-wrap: wrap; gap: 14px }
.sharer > div { flex: 1; min-width: 0 }
.sharer form { gap: 8px }
.choice { margin: 20px 0 12px }
.path { margin-top: 20px; font-size: 14px }

@media (max-width: 600px) {
  .sharer form { flex-wrap: wrap; width: 100% }
  .sharer form > * { flex: 1 0 40% }
  .sharer form > .primary { flex-basis: 100%; order: -1 }
}
`;
