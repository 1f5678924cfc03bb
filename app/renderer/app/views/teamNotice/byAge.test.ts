/*
 * Checks the limits of the three lists with times that lie on or one minute beside them. The names
 * double as descriptions, so that the expected lists can be read without working out dates.
 */
import { expect, it } from 'vitest';
import { byAge } from './byAge';
import { NoticeNode } from './noticeNode';

/**
 * Months count from 0: the 4 below is May.
 */
const at = (...time: [number, number, number, number, number]) => new Date(...time).getTime();

it('puts every notice into one list by its day, and sorts those of today', () => {
  const times = {
    'a week before midnight': at(2026, 4, 3, 0, 0),
    'a minute older': at(2026, 4, 2, 23, 59),
    morning: at(2026, 4, 10, 8, 0),
    midnight: at(2026, 4, 10, 0, 0),
    noon: at(2026, 4, 10, 12, 0),
    'last night': at(2026, 4, 9, 23, 59),
  };
  const notices = Object.entries(times).map(
    ([notice_desc, notice_mtime]) => new NoticeNode({ notice_desc, notice_mtime }),
  );
  // Midnight is handed in, so the result does not hang on the day of the run. Object.values keeps
  // the order in which byAge writes its lists.
  const lists: NoticeNode[][] = Object.values(byAge(notices, times.midnight));
  expect(lists.map((list) => list.map((notice) => notice.getName()))).toEqual([
    ['noon', 'morning', 'midnight'],
    ['a week before midnight', 'last night'],
    ['a minute older'],
  ]);
});
