import type { Store } from 'vuex';
import type { RootState, WindowStore } from './store';
import type { Commit, Dispatch, GetterValues, ModuleShape } from './storeTypes';

export interface ActionContext<State, Getters, Mutations> {
  state: State;
  getters: GetterValues<Getters>;
  commit: Commit<Mutations>;
  rootState: RootState;
}

/** `this` of an action. The context can't carry these: their types come from the actions. */
export interface ActionScope<Actions> {
  dispatch: Dispatch<Actions>;
  root: WindowStore;
}

/**
 * A namespaced store module whose names and payloads the compiler knows. Write its parts in the
 * order state, getters, mutations, actions. An action reaches its siblings by `this.dispatch` and
 * other modules by `this.root` (state its result's type where it returns what they give); `this` of a
 * mutation is the store.
 *
 * The same file tells the window's store of it: `declare module '@core/store' { interface ViewModules { name:
 * typeof nameModule } }`, or `StoreModules` for one that `boot/register.ts` registers.
 */
export function defineModule<
  State extends object,
  Getters extends Record<string, (state: State, getters: never, rootState: RootState) => void>,
  Mutations extends Record<string, (state: State, payload: never) => void>,
  Actions,
>(
  parts: {
    state: () => State;
    getters?: Getters;
    mutations?: Mutations;
    // As a constraint, the record would be read before the getters and mutations are inferred.
    actions?: Actions &
      Record<string, (context: ActionContext<State, Getters, Mutations>, payload: never) => void> &
      ThisType<ActionScope<Actions>>;
  } & ThisType<WindowStore>,
): ModuleShape<State, Getters, Mutations, Actions> {
  const actions = Object.entries(parts.actions ?? {}).map(([name, action]) => [
    name,
    withScope(action as unknown as Action),
  ]);
  return {
    namespaced: true,
    state: parts.state,
    getters: parts.getters as Getters,
    mutations: parts.mutations as Mutations,
    actions: Object.fromEntries(actions) as Actions,
  };
}

type Action = (context: { dispatch: unknown }, payload: unknown) => unknown;

function withScope(action: Action): Action {
  return function (this: Store<unknown>, context, payload) {
    return action.call({ dispatch: context.dispatch, root: this }, context, payload);
  };
}
