import type { Listener } from '@core/emitter';

/** The operations on a team space's items, as the bus event `teamOperator:action` asks for them. */
export const teamOperator: Record<string, Listener> = {};
