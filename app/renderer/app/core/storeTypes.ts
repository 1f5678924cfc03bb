/** What `defineModule` makes. */
export interface ModuleShape<State, Getters = object, Mutations = object, Actions = object> {
  namespaced: true;
  state: () => State;
  getters: Getters;
  mutations: Mutations;
  actions: Actions;
}

export type StateOf<Module> = Module extends { state: () => infer State } ? State : never;

export type GetterValues<Getters> = {
  readonly [Name in keyof Getters]: ResultOf<Getters[Name]>;
};

export type Commit<Mutations> = <Name extends keyof Mutations>(
  name: Name,
  ...payload: PayloadOf<Mutations[Name]>
) => void;

export type Dispatch<Actions> = <Name extends keyof Actions>(
  name: Name,
  ...payload: PayloadOf<Actions[Name]>
) => Promise<Awaited<ResultOf<Actions[Name]>>>;

/** One part of all the modules, each member under its full name, such as `control/setTitle`. */
export type Members<Modules, Part extends 'getters' | 'mutations' | 'actions'> = {
  [Entry in EntriesOf<Modules, Part> as Entry['name']]: Entry['member'];
};

export type PayloadOf<Member> = Member extends (first: never, ...payload: infer Payload) => void
  ? Payload
  : never;

type ResultOf<Member> = Member extends (...args: never) => infer Result ? Result : never;

type EntriesOf<Modules, Part extends string> = {
  [Name in keyof Modules & string]: Modules[Name] extends Record<Part, infer Own>
    ? Entries<Name, Own>
    : never;
}[keyof Modules & string];

/** A part that a module leaves out has any string for a key, and no members. */
type Entries<Prefix extends string, Own> = string extends keyof Own
  ? never
  : { [Key in keyof Own & string]: { name: `${Prefix}/${Key}`; member: Own[Key] } }[keyof Own &
      string];
