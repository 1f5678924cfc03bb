import type { InjectionKey } from 'vue';
import type { ListItem } from '@shared/model/listItem';
import type { Position } from '@shared/ui';
import type { NodeSelection } from '../selection/nodeSelection';

/** What a `ZvFlowRow` needs of the `ZvFlowList` around it. */
export interface FlowList {
  selection: NodeSelection<ListItem>;
  elementId(item: ListItem): string;
  open(item: ListItem): void;
  openMenu(item: ListItem, position: Position): void;
  focus(): void;
}

export const FLOW_LIST: InjectionKey<FlowList> = Symbol('flow list');

export const USUAL_ROW_HEIGHT = 53;
