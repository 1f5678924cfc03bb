import { watch } from 'vue';
import { showUntil, TEXTS } from '@shared/gestures';
import type { FileNode } from '@shared/model/fileNode';
import { spaceOf, type Space } from '@shared/spaces';
import { topLayer, zvLimit, zvToast } from '@shared/ui';
import { store, type RootState } from './store';

/**
 * Where the user was when they asked for something. The handler of the click, key, drop or menu takes
 * it by `here()`, and it goes along with the wish to its end: by then anything may be open.
 */
export interface Place {
  /** The alias of the shown view; that of the search where its hits cover the view. */
  readonly mod: string;
  /** The view's open folder, if it has folders. */
  readonly folder?: FileNode;
  /** The team whose pages are shown. */
  readonly team?: RootState['team']['curTeamNode'];
  /** Whether the user is still there, with nothing opened over it since, and hasn't pressed Escape. */
  isCurrent(): boolean;
}

let waiting = new AbortController();

globalThis.addEventListener?.(
  'keydown',
  ({ key, repeat, target }) => {
    if (key !== 'Escape' || repeat || topLayer()) return;
    // There it has a meaning of its own, as in dialogs and previewers.
    if (target instanceof Element && target.closest(`${TEXTS}, .date-picker`)) return;
    waiting.abort();
    waiting = new AbortController();
  },
  true,
);

/** For what opens after a wait: with Escape the user gives it up, and sees no sign of it any more. */
export function untilEscape(): AbortSignal {
  showUntil(waiting.signal);
  return waiting.signal;
}

/** Where the user is at this moment. */
export function here(): Place {
  const { nav, control, team } = store.state;
  const mod = control.searching ? 'search' : nav.curModAlias;
  const folder = openFolderOf(mod);
  const shownTeam = control.diskMode === 'team' ? team.curTeamNode : undefined;
  const cover = topLayer();
  const escape = waiting.signal;
  return {
    mod,
    folder,
    team: shownTeam,
    isCurrent() {
      const now = here();
      return (
        !escape.aborted &&
        now.mod === mod &&
        now.folder?.getId() === folder?.getId() &&
        now.team === shownTeam &&
        topLayer() === cover
      );
    },
  };
}

/** The space in which an item lies that was chosen there, or the folder that was open. */
export function spaceAt({ mod, team }: Place, node?: FileNode): Space {
  return spaceOf(mod, node, team?.getTeamUin());
}

/** For what is made and then shown: who has left meanwhile hears this instead. */
export function showOrTell({ isCurrent }: Place, text: string, tell = zvToast.ok): () => boolean {
  return () => {
    const isThere = isCurrent();
    if (!isThere) tell(text);
    return isThere;
  };
}

let lastLead: object | undefined;

/**
 * Whatever moves the user after a wait begins with this, and asks the answer before it does. The last
 * wish wins, and Escape takes it back; who has left meanwhile stays where they are, and hears that it didn't open.
 */
export function startLeading(place: Place, name: string): () => boolean {
  const lead = {};
  lastLead = lead;
  const escape = untilEscape();
  const isThere = showOrTell(place, `您已离开，“${zvLimit(name, 20)}”未打开`, zvToast.info);
  return () => lead === lastLead && !escape.aborted && isThere();
}

/** Calls back when another view, folder or team comes up, whoever has led there. */
export function whenElsewhere(act: () => void): void {
  watch([() => here().mod, () => here().folder?.getId(), () => here().team], act);
}

/** The view is the shown one and no search covers it. */
export function isShown(alias: string, { nav, control } = store.state): boolean {
  return nav.curModAlias === alias && !control.searching;
}

const VIEWS_WITH_FOLDERS = ['disk', 'safebox', 'sharedir', 'teamFile'] as const;

function openFolderOf(mod: string): FileNode | undefined {
  const alias = VIEWS_WITH_FOLDERS.find((each) => each === mod);
  const view: { curNode?: FileNode | null } | undefined = alias && store.state[alias];
  return view?.curNode ?? undefined;
}
