import { describe, expect, it } from 'vitest';
import { headerButtons } from './headerRules';
import { measureLayout } from './layoutModule';

describe('toolbar row', () => {
  const situation = {
    alias: 'disk',
    searching: false,
    isSelectionMode: false,
    isTeamRoot: false,
    isGroupList: true,
  };
  const shown = (changes: object) =>
    Object.entries(headerButtons({ ...situation, ...changes }))
      .filter(([, isShown]) => isShown)
      .map(([name]) => name)
      .sort()
      .join(' ');

  it.each([
    [{ alias: 'disk' }, 'create refresh upload'],
    [{ alias: 'photo' }, 'refresh upload'],
    [{ alias: 'teamFile' }, 'create upload'],
    [{ alias: 'teamFile', isTeamRoot: true }, 'createFolder'],
    [{ alias: 'safebox', safeboxStatus: 'opened' }, 'create refresh upload'],
    [{ alias: 'safebox', safeboxStatus: 'pwdverify' }, ''],
    [{ alias: 'sharedir' }, 'sharedir'],
    [{ alias: 'sharedir', isGroupList: false }, 'refresh sharedir upload'],
    [{ alias: 'note', searching: true }, 'note'],
    [{ alias: 'recycle' }, ''],
    [{ alias: 'disk', isSelectionMode: true }, ''],
    [{ alias: 'disk', searching: true }, ''],
  ])('%o shows "%s"', (changes, buttons) => {
    expect(shown(changes)).toBe(buttons);
  });
});

it.each([
  [1200, 144.333, 159.4, 109],
  [1366, 147.286, 137.286, 115.333],
  [1440, 157.857, 147.857, 111.2],
  [1920, 143.727, 151.2, 113.714],
])('tiles fill a window of %i px', (width, item, timeline, folder) => {
  const layout = measureLayout(width, 240);
  expect(layout.itemWidth).toBeCloseTo(item, 2);
  expect(layout.timePhotoItemWidth).toBeCloseTo(timeline, 2);
  expect(layout.folderWidth).toBeCloseTo(folder, 2);
});

it('has a tile a row in the narrowest window', () => {
  expect(measureLayout(400, 240).itemWidth).toBeCloseTo(71, 5);
  expect(measureLayout(300, 240).itemWidth).toBe(0);
});
