/*
 * Creates one PreloadService, so that its importers share the same cache.
 */
import { PreloadService } from './preloadService';

export { PreloadService };
export const preloadService = new PreloadService();
export { rememberedSortField } from './rememberedSortField';
