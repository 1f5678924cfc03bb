import type { App, WatchOptions } from 'vue';
import { createStore, useStore, type Module, type Store } from 'vuex';
import { pause } from '@shared/base/pause';
import type { FileNode } from '@shared/model/fileNode';
import type { controlModule } from './control';
import { router } from './router';
import type { Commit, Dispatch, GetterValues, Members, PayloadOf, StateOf } from './storeTypes';
import type { userInfoModule } from './user/userInfo';
import type { ExpectedViewModules, ViewActions, ViewMutations } from './viewContracts';

/** One whose code can't be loaded never comes. */
const LONGEST_LOADING = 30_000;

/** The modules that are there from the start. Each adds itself, in its own file. */
export interface StoreModules {
  control: typeof controlModule;
  userInfo: typeof userInfoModule;
}

/** The modules that come with their views. Each adds itself, in its own file. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface ViewModules {}

type LateModules = ViewModules & Omit<ExpectedViewModules, keyof ViewModules>;
type Modules = StoreModules & LateModules;
type Mutations = Members<Modules, 'mutations'>;
type Actions = Members<Modules, 'actions'>;

export type RootState = { [Name in keyof StoreModules]: StateOf<StoreModules[Name]> } & {
  [Name in keyof LateModules]?: StateOf<LateModules[Name]>;
};

export interface WindowStore {
  readonly state: RootState;
  readonly getters: GetterValues<Members<StoreModules, 'getters'>> &
    Partial<GetterValues<Members<LateModules, 'getters'>>>;
  commit: Commit<Mutations>;
  /** Waits for a module that is still on its way. */
  dispatch: Dispatch<Actions>;
  /** These two do nothing while the module's view was never opened. */
  commitIfLoaded: Commit<Mutations>;
  dispatchIfLoaded<Name extends keyof Actions>(
    name: Name,
    ...payload: PayloadOf<Actions[Name]>
  ): void;
  /** The view of that alias, such as an operation's `mod`. Without one, calls do nothing. */
  view<Alias extends string>(alias: ViewAlias<Alias> | undefined): AddressedView;
  registerModule<Name extends keyof Modules>(name: Name, module: Modules[Name]): void;
  unregisterModule(name: keyof Modules): void;
  hasModule(name: keyof Modules): boolean;
  watch<Value>(
    read: (state: RootState) => Value,
    changed: (value: Value, before: Value) => void,
    options?: WatchOptions,
  ): () => void;
  install(app: App): void;
}

/** Any text that is only known at run time; one that is written out must name a view. */
type ViewAlias<Alias> = string extends Alias ? Alias : Alias & keyof LateModules;

export interface AddressedView {
  /** None in a view without folders. */
  rootFolder(): FileNode | undefined;
  /** Resolves when it has loaded anew. */
  refresh(): Promise<void>;
  /** Lists the rest of what it shows, and answers whether that is whole. */
  loadAll(): Promise<boolean>;
  /** Lists on in the folder or group that holds an item of it. Answers false when nothing comes for now. */
  loadMoreOf(holder: object): Promise<boolean>;
  commit: Commit<ViewMutations>;
  dispatch<Name extends keyof ViewActions>(
    name: Name,
    ...payload: PayloadOf<ViewActions[Name]>
  ): void;
}

/** The window's one store, of namespaced modules only. */
export const store = createWindowStore();

export function useWindowStore(): WindowStore {
  return useStore() as unknown as WindowStore;
}

export function createWindowStore(): WindowStore {
  const plain = createStore<RootState>({ plugins: [followModuleSwitches] });
  const isLoaded = (name: string) => plain.hasModule(name.split('/')[0]!);
  const { dispatch: dispatchNow, registerModule: addModule } = plain;
  const waiting: { name: string; goOn: () => void }[] = [];
  const dispatch = async (name: string, payload?: unknown): Promise<unknown> => {
    if (!isLoaded(name)) {
      const arrival = new Promise<void>((goOn) => waiting.push({ name, goOn }));
      await Promise.race([arrival, pause(LONGEST_LOADING)]);
    }
    return dispatchNow(name, payload);
  };
  const registerModule = (name: string, module: Module<unknown, RootState>) => {
    addModule.call(plain, [name], module);
    for (const { name, goOn } of waiting) if (isLoaded(name)) goOn();
  };
  const commitIfLoaded = (name: string, payload?: unknown) => {
    if (isLoaded(name)) plain.commit(name, payload);
  };
  const dispatchIfLoaded = (name: string, payload?: unknown) => {
    if (isLoaded(name)) void plain.dispatch(name, payload);
  };
  const stateOf = (alias: string) =>
    plain.state[alias as keyof RootState] as { rootNode?: FileNode | null } | undefined;
  const view = (alias = '') => ({
    rootFolder: () => stateOf(alias)?.rootNode ?? undefined,
    async refresh() {
      if (isLoaded(alias)) await plain.dispatch(`${alias}/refresh`);
    },
    loadAll: async () => isLoaded(alias) && (await plain.dispatch(`${alias}/loadAll`)),
    loadMoreOf: async (holder: object) =>
      isLoaded(alias) && Boolean(await plain.dispatch(`${alias}/loadMoreOf`, holder)),
    commit: (name: string, payload?: unknown) => commitIfLoaded(`${alias}/${name}`, payload),
    dispatch: (name: string, payload?: unknown) => dispatchIfLoaded(`${alias}/${name}`, payload),
  });
  return Object.assign(plain, {
    dispatch,
    registerModule,
    commitIfLoaded,
    dispatchIfLoaded,
    view,
  }) as unknown as WindowStore;
}

/** Choosing another module changes the route. */
export function followModuleSwitches(watched: Store<RootState>): void {
  watched.subscribe(({ type, payload }, state) => {
    if (type !== 'nav/switchModule') return;
    const chosen = payload as { mod?: { path: string }; path: string };
    // eslint-disable-next-line zyvo/place -- follows the switch at once
    const path = routePath(chosen.mod?.path ?? chosen.path, state.team?.curTeamNode);
    if (path) void router.push({ path });
  });
}

/** The pages of a team space lie below its uin. Without a team space there are none. */
function routePath(path: string, team?: { getTeamUin(): number }): string | undefined {
  if (!/^\/team(\/|$)/.test(path)) return path;
  return team && path.replace('/team', `/team/${team.getTeamUin()}`);
}
