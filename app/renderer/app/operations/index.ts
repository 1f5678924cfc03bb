import type { Listener } from '../core/emitter';

/** The operations on drive items by name, as the bus event `operator:action` asks for them. */
export const operator: Record<string, Listener> = {};
