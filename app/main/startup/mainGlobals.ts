import type { ZyvoApp } from '../application';
import type { BridgeRoot } from '../pageBridge';
import type { Reporters } from '../reporters';
import type { RenderStore } from '../windows';

/** What the start has published so far; windows reach most of it through the bridge. */
export interface MainGlobals extends BridgeRoot, Reporters {
  renderStore: RenderStore;
  zyvoApp: ZyvoApp;
}

export const mainGlobals: Partial<MainGlobals> = {};
