/**
 * What travels between a page and the published objects. Everything is JSON; values that JSON has
 * no word for are records whose only mark is the key "$".
 */
export type Wire = string | number | boolean | null | Wire[] | { [key: string]: Wire };

export type Tag =
  | { $: 'undefined' }
  | { $: 'number'; text: string }
  | { $: 'bigint'; text: string }
  | { $: 'date'; time: number }
  | { $: 'bytes'; text: string }
  | { $: 'error'; name: string; message: string; fields: Wire }
  /** A record that has a key "$" of its own. */
  | { $: 'record'; entries: [string, Wire][] }
  /** An object of the main process. A page that hands it back names no `methods`. */
  | { $: 'object'; id: number; methods?: string[] }
  | { $: 'function'; id: number }
  | { $: 'promise'; id: number }
  /** A function of the page. */
  | { $: 'callback'; id: number };

/** Questions that block the page until they are answered. */
export type Question =
  | { kind: 'ask'; channel: string; args: unknown[] }
  | { kind: 'get'; name: string }
  | { kind: 'read'; id: number; member: string }
  | { kind: 'write'; id: number; member: string; value: Wire }
  | Call;

/** A call is either asked like every question, or posted: then its outcome settles a promise. */
export type Call =
  | { kind: 'call'; id: number; member: string; args: Wire[] }
  | { kind: 'apply'; id: number; args: Wire[] };

export type Answer = { value?: Wire } | { error: Wire };

/** How often a reference was received, so that one that is on its way is not given up. */
export type Releases = [id: number, received: number][];

/** What reaches a page without having been asked for; several travel together. */
export type Delivery =
  | { kind: 'message'; channel: string; args: unknown[] }
  | { kind: 'invoke'; id: number; args: Wire[] }
  | { kind: 'settle'; id: number; value?: Wire; error?: Wire }
  /** So many of the page's notes have arrived. */
  | { kind: 'taken'; visit: string; count: number }
  | { kind: 'forget'; callbacks: Releases };
