/*
 * Builds the page of the dialog that opens files or folders, and runs it. The page never reads the
 * disk: `open` and `make` send a request to the shell, and the listing that comes back through
 * `shell:listed` goes to `show`, which replaces the rows and the path. `shown`, `current`,
 * `anchor` and `selected` hold the state between, and `mark` brings the screen in line with it.
 * The dialog ends with one `shell:answer`, whose empty list means that nothing was chosen.
 */
import type { OpenDialogOptions } from '../api';
import { dialogPage } from './dialogPage';
import type { FolderListing, Place } from './folderListing';

/**
 * What the page starts with: `places` become the buttons at the side, and `start` is the first
 * folder that it asks for.
 */
export interface OpenDialogFacts {
  options: OpenDialogOptions;
  places: Place[];
  start: string;
}

export function openDialogPage(facts: OpenDialogFacts): string {
  return dialogPage(facts.options.title ?? '', styles, buildOpenDialog, facts);
}

// Rows without `content-visibility`: at each Tab the browser would lay them out one by one.
const styles = `
.columns { flex: 1; display: flex; min-height: 0; }
nav { flex: none; width: 168px; padding: 12px 8px; background: #f4f5f7; overflow: auto; }
nav button, .crumbs button { display: block; min-width: 0; border: 0; background: none; text-align: left; }
nav button { width: 100%; padding: 0 12px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
nav button:hover, .crumbs button:hover { background: #e5e8ef; }
nav button[aria-current] { background: #e4ecff; color: #2356d6; }
section { flex: 1; display: flex; flex-direction: column; min-width: 0; }
.crumbs { display: flex; align-items: center; padding: 8px 12px; border-bottom: 1px solid var(--line); overflow-x: auto; }
.crumbs button { flex: none; height: 28px; padding: 0 8px; }
.crumbs span { color: var(--secondary); }
.new { display: flex; align-items: center; gap: 10px; padding: 8px 18px 0; }
.new[hidden] { display: none; }
.new input { flex: 1; height: 32px; padding: 0 10px; border: 1px solid var(--line); border-radius: 8px; font: inherit; }
ul { flex: 1; margin: 0; padding: 8px; list-style: none; overflow: auto; }
li { display: flex; align-items: center; gap: 10px; height: 34px; padding: 0 10px; border-radius: 8px; }
li:hover { background: #f5f7fa; }
li[aria-selected=true] { background: #eaf1ff; }
ul:focus-visible { outline-offset: -2px; }
body:not(.by-key) ul, ul:has(.current) { outline: none; }
ul:focus-visible .current { box-shadow: inset 0 0 0 2px var(--accent); }
li b { flex: 1; display: flex; min-width: 0; font-weight: 400; white-space: nowrap; }
li b span { overflow: hidden; text-overflow: ellipsis; }
li small { color: var(--secondary); font-size: 12px; }
svg { flex: none; width: 20px; height: 20px; fill: none; stroke: #626b79; stroke-width: 1.5; stroke-linejoin: round; }
.folder svg { fill: #ffd36b; stroke: #e0a92e; }
.notice { padding: 48px 20px; text-align: center; color: var(--secondary); }
footer { border-top: 1px solid var(--line); padding: 14px 20px; align-items: center; }
footer output { flex: 1; min-width: 0; color: var(--secondary); overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
`;

/** Runs in the page. */
function buildOpenDialog({ options, places, start }: OpenDialogFacts): void {
  const wantsFolder = options.kind === 'folder';
  const drawings = {
    folder: 'M2.5 5.5a1 1 0 0 1 1-1h4l1.5 2h7.5a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-13a1 1 0 0 1-1-1z',
    file: 'M5 2.5H11.5l3.5 3.5v11a.5.5 0 0 1-.5.5H5a.5.5 0 0 1-.5-.5v-14a.5.5 0 0 1 .5-.5zM11.5 2.5V6H15',
  };
  const drawn = (kind: keyof typeof drawings): string =>
    `<svg viewBox="0 0 20 20"><path d="${drawings[kind]}"/></svg>`;
  // Only fixed texts go into this markup. Names of places and entries are set later as text, so
  // that a `<` in them shows as it is.
  document.body.innerHTML = `<div class="columns"><nav aria-label="位置"></nav><section>
    <div class="crumbs"></div><div class="new folder" hidden>${drawn('folder')}<input aria-label="新文件夹的名称"></div><ul tabindex="0" role="listbox" aria-label="文件"></ul></section></div>
    <footer>${wantsFolder ? '<button id="make">新建文件夹</button>' : ''}<output></output><button id="cancel">取消</button><button id="choose" class="primary" disabled>${wantsFolder ? '选择' : '打开'}</button></footer>`;
  const find = (selector: string): HTMLElement => document.querySelector<HTMLElement>(selector)!;
  const list = find('ul');
  const choose = find('#choose') as HTMLButtonElement;
  const newName = find('.new');
  const field = newName.querySelector('input')!;
  list.ariaMultiSelectable = String(options.multiple ?? false);

  // Stands in until the first listing arrives; without entries, neither keys nor clicks can select
  // a row.
  let shown: FolderListing = { path: start, parents: [], entries: [] };
  // The row where the keyboard stands, or -1 for none. It may be one that can't be chosen, such as
  // a folder among files.
  let current = -1;
  /** Where a range begins. */
  let anchor = -1;
  // Letters typed in quick succession, and when the last one came.
  let typed = '';
  let typedAt = 0;
  // Indexes into `shown.entries`, which mean nothing for another listing, so `show` empties it.
  const selected = new Set<number>();

  /** The folder that is being made, and is the answer once it is there. */
  let awaited = '';
  // Forgetting the awaited path matters as much as hiding the field: otherwise a folder that is
  // made late would still close the dialog, although its user has gone on to something else.
  const giveUpName = (): void => {
    newName.hidden = true;
    awaited = '';
  };
  // Changes no row yet; the old listing stays until the shell replies.
  const open = (path: string): void => {
    giveUpName();
    desktop.send('shell:list', path);
  };
  // Asks for the new folder and returns its path, or an empty string where the name is refused,
  // which `accept` can store as nothing awaited.
  const make = (): string => {
    if (field.value.includes('/')) {
      find('output').textContent = '文件夹名称不能包含“/”';
      field.focus();
      return '';
    }
    // Without the replacement the root would give `//Trip`; so `/` gives `/Trip` and `/home` gives
    // `/home/Trip`.
    const path = `${shown.path.replace(/\/$/, '')}/${field.value}`;
    desktop.send('shell:make', path);
    return path;
  };
  // In the order of the rows, not of the clicks. The comparison is needed because a plain sort
  // goes by text and puts 10 before 2. A folder dialog without a selection means the shown folder
  // itself.
  const chosenPaths = (): string[] => {
    const paths = [...selected].sort((a, b) => a - b).map((index) => shown.entries[index]!.path);
    return paths.length === 0 && wantsFolder ? [shown.path] : paths;
  };
  // With a name in the open field the main button takes two steps: it asks for the folder here,
  // and `show` sends the answer once the listing of that very path arrives.
  const accept = (): void => {
    if (!newName.hidden && field.value.trim()) {
      awaited = make();
      return;
    }
    const paths = chosenPaths();
    if (paths.length > 0) desktop.send('shell:answer', paths);
  };

  // To be called after each change of `selected`, `current` or the rows. It relies on row and
  // entry having the same index.
  const mark = (): void => {
    [...list.children].forEach((row, index) => {
      row.ariaSelected = String(selected.has(index));
      row.classList.toggle('current', index === current);
    });
    list.setAttribute('aria-activedescendant', current >= 0 ? `row${current}` : '');
    const paths = chosenPaths();
    choose.disabled = paths.length === 0;
    find('output').textContent = paths.length > 1 ? `已选择 ${paths.length} 项` : (paths[0] ?? '');
  };
  const reveal = (): void => list.children[current]?.scrollIntoView({ block: 'nearest' });
  // A row counts as visible when its middle lies within the list. Both sides are doubled to spare
  // the division: in a list from 100 to 440, a row from 90 to 124 gives 214, which is at least
  // 200, so it is in view.
  const isInView = (row?: Element): boolean => {
    if (!row) return false;
    const [box, { top, bottom }] = [list.getBoundingClientRect(), row.getBoundingClientRect()];
    return top + bottom >= 2 * box.top && top + bottom <= 2 * box.bottom;
  };
  // Serves mouse and keyboard alike. An index without an entry, such as -1 from a search that
  // finds nothing, leaves all as it was.
  const select = (index: number, event: { ctrlKey: boolean; shiftKey: boolean }): void => {
    const entry = shown.entries[index];
    if (!entry) return;
    const selectable = entry.isFolder === wantsFolder;
    // Ctrl keeps what is selected, so Ctrl and Shift together add a range to it.
    if (!options.multiple || !event.ctrlKey) selected.clear();
    // Shift leaves the anchor where it is, so a range can shrink again: from anchor 2, going to 4
    // and back to 3 leaves 2 and 3.
    if (!options.multiple || !event.shiftKey || anchor < 0) anchor = index;
    if (anchor !== index) {
      for (let row = Math.min(anchor, index); row <= Math.max(anchor, index); row++) {
        // Rows of the other kind inside the range are passed over.
        if (shown.entries[row]!.isFolder === wantsFolder) selected.add(row);
      }
    } else if (selectable && event.ctrlKey && selected.has(index)) selected.delete(index);
    else if (selectable) selected.add(index);
    current = index;
    giveUpName();
    mark();
    reveal();
  };
  // For Enter and the double click. In a folder dialog a folder is opened and not chosen; choosing
  // is left to the main button.
  const enter = (index: number): void => {
    const entry = shown.entries[index];
    // After Ctrl+A the keyboard may stand on a folder, or nowhere.
    if (entry?.isFolder && (wantsFolder || selected.size === 0)) open(entry.path);
    else if (selected.size > 0) accept();
  };

  // Takes the replies to `shell:list` and `shell:make` alike. The awaited folder is answered
  // without being shown.
  const show = (listing: FolderListing): void => {
    if (awaited && awaited === listing.path && !listing.problem) {
      desktop.send('shell:answer', [awaited]);
      return;
    }
    // Any other listing ends the wait, a refusal included; the same path is then merely shown if
    // it comes later.
    awaited = '';
    // Who goes up stands on the folder that they come from.
    current = anchor = listing.entries.findIndex(({ path }) => path === shown.path);
    // Not earlier, because the search above needs the path of the folder that is being left:
    // coming from `/home/Trip` to `/home`, it finds the row of `Trip`.
    shown = listing;
    selected.clear();
    const crumbs = listing.parents.flatMap(({ name, path }, index) => {
      const button = document.createElement('button');
      button.textContent = name;
      button.onclick = () => open(path);
      const divider = document.createElement('span');
      divider.textContent = '›';
      return index === 0 ? [button] : [divider, button];
    });
    find('.crumbs').replaceChildren(...crumbs);
    // In a long path the last part is the one to be seen.
    crumbs.at(-1)?.scrollIntoView();
    list.replaceChildren(
      ...listing.entries.map(({ name, isFolder, size }, index) => {
        const row = document.createElement('li');
        row.id = `row${index}`;
        row.role = 'option';
        row.className = isFolder ? 'folder' : 'file';
        row.innerHTML = `${drawn(isFolder ? 'folder' : 'file')}<b><span></span></b><small></small>`;
        row.title = name;
        // The ending stands outside the span that is cut short, so it stays readable in a long
        // name: `notes.txt` becomes `notes` and `.txt`. It needs a character before the dot and 1
        // to 16 after it.
        const ending = /(?<=.)\.[^.]{1,16}$/.exec(name)?.[0] ?? '';
        row.querySelector('span')!.textContent = name.slice(0, name.length - ending.length);
        row.children[1]!.append(ending);
        row.children[2]!.textContent = size;
        row.onclick = (event) => select(index, event);
        row.ondblclick = () => enter(index);
        return row;
      }),
    );
    // The notice is a row without an entry, so `select` and `enter` find nothing at its index.
    if (listing.entries.length === 0) {
      const notice = document.createElement('li');
      notice.className = 'notice';
      notice.style.display = 'block';
      notice.textContent = listing.problem ?? (wantsFolder ? '没有子文件夹' : '空文件夹');
      list.append(notice);
    }
    for (const place of document.querySelectorAll<HTMLElement>('nav button')) {
      if (place.dataset.path === listing.path) place.ariaCurrent = 'true';
      else place.removeAttribute('aria-current');
    }
    // Only after the rows are replaced, since it writes to those in the list.
    mark();
    reveal();
    // After `mark`, which would overwrite it. Without entries the notice already tells the
    // problem.
    if (listing.problem && listing.entries.length > 0) find('output').textContent = listing.problem;
    // A refused name stays, to be mended.
    if (!listing.problem) newName.hidden = true;
    else if (!newName.hidden) field.focus();
    // A pressed part of the path is gone, or the field is.
    const { activeElement } = document;
    // Focus that rests elsewhere, as on a button at the side, is left there.
    if (activeElement === document.body || (newName.hidden && activeElement === field))
      list.focus();
  };

  for (const { name, path } of places) {
    const button = document.createElement('button');
    button.textContent = name;
    button.dataset.path = path;
    button.onclick = () => open(path);
    find('nav').append(button);
  }
  if (wantsFolder) {
    find('#make').onclick = () => {
      // A second press keeps the name typed so far.
      if (newName.hidden) {
        // It is made in the shown folder, not in one of these.
        selected.clear();
        mark();
        newName.hidden = false;
        field.value = '新建文件夹';
      }
      field.select();
    };
    field.onkeydown = (event) => {
      // Otherwise the handler of the window would take Backspace as the way up and Escape as the
      // end of the dialog.
      event.stopPropagation();
      // While an input method composes, Enter confirms its text and not the name.
      if (event.isComposing) return;
      // The returned path is dropped on purpose of Enter: nothing is awaited, so the new folder is
      // shown and not chosen.
      if (event.key === 'Enter' && field.value.trim()) make();
      else if (event.key === 'Escape') {
        giveUpName();
        list.focus();
      }
    };
  }
  find('#cancel').onclick = () => desktop.send('shell:answer', []);
  choose.onclick = accept;
  // For moves without Shift, so that a held Ctrl doesn't add to the selection or take from it.
  const none = { ctrlKey: false, shiftKey: false };
  // Asked anew at each key, as the height of the list may change. 34 is the height of a row in the
  // styles; a page keeps one row of the last: 340 pixels give 10 - 1 = 9.
  const steps = (): Record<string, number> => {
    const page = Math.max(1, Math.floor(list.clientHeight / 34) - 1);
    return {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -Infinity,
      End: Infinity,
    };
  };
  // Escape and the ways up work wherever the focus is; the other keys only in the list, so that
  // Enter on a button remains that button's.
  addEventListener('keydown', (event) => {
    document.body.classList.add('by-key');
    const inList = document.activeElement === list;
    // The last parent is the shown folder itself, so the one above it is the last but one; at the
    // root there is none.
    const parent = shown.parents.at(-2);
    if (event.key === 'Escape') desktop.send('shell:answer', []);
    else if (event.key === 'Backspace' || (event.altKey && event.key === 'ArrowUp')) {
      if (parent) open(parent.path);
    } else if (!inList) return;
    else if (event.key === 'Enter') enter(current);
    else if (event.key === 'a' && event.ctrlKey && options.multiple) {
      // Adds to the selection without moving `current`.
      shown.entries.forEach((entry, row) => entry.isFolder === wantsFolder && selected.add(row));
      mark();
    } else if (event.key in steps()) {
      const way = steps()[event.key]!;
      const rows = [...list.children];
      // Who has scrolled away goes on from there.
      const isAway = Number.isFinite(way) && !event.shiftKey && !isInView(rows[current]);
      // Starts from the first visible row if the current one is out of view, or if there is none.
      const next = isAway ? rows.findIndex(isInView) : current + way;
      // The limits turn the infinite steps of Home and End into the first and the last row. In an
      // empty folder this gives 0, where `select` finds no entry.
      select(Math.max(0, Math.min(shown.entries.length - 1, next)), event.shiftKey ? event : none);
    } else if (event.key.length === 1 && !event.ctrlKey && !event.altKey) {
      // After a pause of more than 800 ms a new word begins.
      typed = event.timeStamp - typedAt > 800 ? event.key : typed + event.key;
      typedAt = event.timeStamp;
      const start = typed.toLowerCase();
      select(
        shown.entries.findIndex((entry) => entry.name.toLowerCase().startsWith(start)),
        none,
      );
    } else return;
    // Reached only by keys that were used; the others returned before and keep their usual effect.
    event.preventDefault();
  });
  // Registered before the first request, so that its reply finds a listener.
  desktop.on('shell:listed', (_event, listing: FolderListing) => show(listing));
  open(start);
  list.focus();
}
