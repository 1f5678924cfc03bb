/*
 * Builds the state, getter and actions of a store module around one `Listing`, which turns the
 * pages of a share service into `ShareLinkNode`s. `serviceOf` picks the service from the
 * collection at hand, so the same code works for different kinds of collection. While `links` is
 * undefined, the actions that load, catch up or refresh ask for nothing. Cancelling removes nodes
 * from the collection itself and then fills up a list that has become short.
 */
import type { ItemCollection } from '@shared/model/itemCollection';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import type { ShareService } from '@shared/requests/shareService';
import { driveSpace } from '@shared/spaces';
import { tellFailure, type MenuEntry, type Position } from '@shared/ui';
import { announce } from '@core/changes';
import { Listing, pageLength } from '@core/listing';
import { activatedAs, showAreaMenu } from './moduleParts';
import { tellOutcome } from './tellOutcome';

type LinkCollection = ItemCollection<ShareLinkNode>;

export interface LinkViewState<Links extends LinkCollection> {
  modAlias: string;
  /** Newest first. None before it is known whose they are. */
  links: Links | undefined;
  listing: Listing<ShareLinkNode, Links>;
  menuItems: MenuEntry[];
}

const PAGE_SIZE = 20;
const ENOUGH_LINKS = 50;

/** The parts of a store module that lists share links; `LinkViewPage` shows them. */
export function linkView<Links extends LinkCollection>(
  alias: string,
  serviceOf: (links: Links) => ShareService,
) {
  type Context = { state: LinkViewState<Links> };

  return {
    state: (): LinkViewState<Links> => ({
      modAlias: alias,
      links: undefined,
      listing: new Listing<ShareLinkNode, Links>({
        async request(links, place) {
          const size = pageLength(PAGE_SIZE, place);
          const loadParams = { offset: place.start, size, order: 0 };
          const page = await serviceOf(links).fetchShareList({ loadParams });
          const nodes = (page.item ?? []).map((item) => new ShareLinkNode(item));
          // A total of zero or none ends the list even without a done flag, so an empty answer
          // doesn't lead to another request.
          const finished = Boolean(page.done) || !page.total;
          return { nodes, finished, state: page.change_mark };
        },
        failed: tellFailure,
      }),
      menuItems: [{ name: '刷新', method: 'refresh' }],
    }),

    getters: { activated: activatedAs(alias) },

    actions: {
      async loadShares({ state: { listing, links } }: Context): Promise<void> {
        if (links) await listing.load(links);
      },
      /** Links are also made elsewhere, and visitors count. */
      async catchUp({ state: { listing, links } }: Context): Promise<boolean> {
        // A load that is under way is left alone. The answer tells only whether the collection is
        // known, so it is true in that case too.
        if (links && !listing.loading) await listing.load(links, !listing.lists(links));
        return Boolean(links);
      },
      loadMoreShares: ({ state }: Context) => state.listing.loadMore(),
      loadAll: ({ state }: Context) => state.listing.loadAll(),
      retryLoad: ({ state }: Context) => state.listing.retry(),
      async refresh({ state: { listing, links } }: Context): Promise<void> {
        if (links) await listing.reload(links);
      },

      async cancelShare({ state }: Context, nodes: ShareLinkNode[]): Promise<void> {
        // Needs a known collection. It is held here because `state.links` may be another one after
        // the await, and the nodes must leave the one they came from.
        const links = state.links!;
        const shareKeyList = nodes.map((node) => node.getId());
        const request = serviceOf(links).cancelShare({ shareKeyList });
        // After a failure the user has been told already, and the links stay listed.
        if (!(await tellOutcome(request, '已取消分享'))) return;
        links.removeNodes(nodes);
        announce({ space: driveSpace });
        // With 60 links listed, cancelling 11 leaves 49 and asks for the next page; cancelling 10
        // leaves 50 and doesn't.
        const isShort = links.getKidNodes().length < ENOUGH_LINKS;
        if (isShort && state.links === links) await state.listing.loadMore();
      },

      showEmptyContextMenu({ state }: Context, position: Position): void {
        showAreaMenu(alias, state.menuItems, position);
      },
    },
  };
}
