/*
 * Hands the walk of each area a camera that collects accessibility faults under the screen's name,
 * so that one failure can name several screens.
 */
import { expect, it } from 'vitest';
import { areas, type Camera } from '../pictures/areas';
import { accessibilityFaults } from './harness';

it.concurrent.each(Object.entries(areas))(
  'everybody can read and reach what the screens of "%s" show',
  async (_, walk) => {
    const faults: Record<string, string[]> = {};
    const look: Camera = async (page, name) => {
      const found = await accessibilityFaults(page);
      if (found.length > 0) faults[name] = found;
    };
    await walk(look);
    expect(faults).toEqual({});
  },
);
