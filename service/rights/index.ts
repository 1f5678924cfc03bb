/**
 * Who may do what. A kind of space has a `SpaceRule` like `driveRule.ts`, given to
 * `core.rights.define(kind, rule)`. It answers for a need and the caller's proof, and says what is recorded
 * and how long deleted items are kept. `store.spaces.add` makes a space, on its owner's quota or with its
 * own. A command that brings a token calls the ordinary one with it in `context.caller.proof`. Addresses,
 * uploads and tasks ask again whenever they are used, with `wasAllowed` in place of the token. A frozen
 * account is stopped here, too, and for commands by `whenFrozen` of their part.
 */
import { resultCodes, type RefusalCode } from '@protocol';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import type { Folder, FolderSight } from '../store/folders';
import { wholeSight, type Sight } from '../store/sight';
import type { Space } from '../store/spaces';
import type { Caller, Deed, Item, Need, Question, SpaceRule } from './spaceRule';

export * from './spaceRule';

const closed: SpaceRule = { allows: () => false };

/** The one place that says who may do what. A kind of space that has no rule is closed to all. */
export class Rights {
  private readonly rules = new Map<string, SpaceRule>();
  private linkRule = closed;

  constructor(private readonly store: Store) {}

  define(kind: string, rule: SpaceRule): void {
    if (this.rules.has(kind)) throw new Error(`Spaces of the kind "${kind}" have two rules`);
    this.rules.set(kind, rule);
  }

  /** Answers in place of the space's rule for those who read by a share link. */
  defineLinks(rule: SpaceRule): void {
    this.linkRule = rule;
  }

  allows(caller: Caller, need: Need, item: Item): boolean {
    const { rule, space } = this.ruleFor(caller, need, item);
    return rule.allows({ caller, need, space, item }) && !this.isFrozen(need, space);
  }

  /** Refuses what is not allowed: with the rule's code, or else with that for an unknown item. */
  check(caller: Caller, need: Need, item: Item, unknownCode: RefusalCode): void {
    const { rule, space } = this.ruleFor(caller, need, item);
    const question: Question = { caller, need, space, item };
    if (!rule.allows(question)) throw new Refusal(rule.refusalCode?.(question) ?? unknownCode);
    if (!this.isFrozen(need, space)) return;
    const isOwn = space.owner === caller.uin;
    throw new Refusal(isOwn ? resultCodes.accountRestricted : resultCodes.ownerRestricted);
  }

  /** Whether a caller who may add to the file's folder may give the file a new content. */
  allowsReplacing(caller: Caller, file: Item): boolean {
    const need = this.ruleFor(caller, 'add', file).rule.replacingNeeds;
    return !need || this.allows(caller, need, file);
  }

  /** The code of a no; none where the item is as unknown as one that never was. */
  refusalCode(caller: Caller, need: Need, item: Item): RefusalCode | undefined {
    const { rule, space } = this.ruleFor(caller, need, item);
    return rule.refusalCode?.({ caller, need, space, item });
  }

  /** Which folders lists and counts of a readable one are to hold. */
  sightIn(caller: Caller, folder: Folder): FolderSight | undefined {
    return this.ruleFor(caller, 'read', folder).rule.sightIn?.(caller, folder);
  }

  /** What is to be left out of sizes and searches in the item's space. */
  sightOf(caller: Caller, item: Pick<Item, 'space'>): Sight {
    const { rule, space } = this.ruleFor(caller, 'read', item);
    return rule.sightOf?.(caller, space) ?? wholeSight;
  }

  beforeMove(caller: Caller, item: Item, target: Folder): void {
    this.ruleAt(item).rule.beforeMove?.(caller, item, target);
  }

  record({ uin }: Caller, deed: Deed): void {
    const { rule, space } = this.ruleAt(deed.item);
    rule.record?.(uin, deed, space);
  }

  keepsDeletedFor(item: Item): number {
    return this.ruleAt(item).rule.keepsDeletedFor ?? 0;
  }

  /** What counts against a frozen account's space can only be cleared away. */
  private isFrozen(need: Need, { owner, total_space }: Space): boolean {
    const isClearing = need === 'remove' || need === 'manage';
    return !isClearing && total_space === null && this.store.accountStates.isFrozen(owner);
  }

  private ruleFor({ proof }: Caller, need: Need, item: Pick<Item, 'space'>) {
    const found = this.ruleAt(item);
    if (proof.shareKey && need === 'read') return { ...found, rule: this.linkRule };
    return proof.isLocked ? { ...found, rule: onlyAdding(found.rule) } : found;
  }

  private ruleAt(item: Pick<Item, 'space'>) {
    const space = this.store.spaces.byId(item.space)!;
    return { space, rule: this.rules.get(space.kind) ?? closed };
  }
}

function onlyAdding(rule: SpaceRule): SpaceRule {
  return {
    allows: (question) => question.need === 'add' && rule.allows(question),
    replacingNeeds: 'change',
  };
}
