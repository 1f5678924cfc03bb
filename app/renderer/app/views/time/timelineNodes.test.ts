// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { format } from '@shared/base/format';
import { FileNode } from '@shared/model/fileNode';
import { TimelineRootNode } from './timelineNodes';

// The time zone of one test must not reach the next.
afterEach(() => vi.unstubAllEnvs());

function picture(name: string, taken: string | undefined, created = '2020-01-01T12:00'): FileNode {
  // Zero means that no time is known, so the day comes from file_ctime.
  const ext_info = { take_time: taken ? new Date(taken).getTime() : 0 };
  const file_ctime = new Date(created).getTime();
  return new FileNode({ file_id: name, filename: name, file_ctime, ext_info });
}

function daysOf(root: TimelineRootNode): string[] {
  return root.getDayNodes().map((day) => {
    const names = day.getKidNodes().map((node) => node.getName());
    return `${format.date(day.getModifyTime(), 'mm-dd')} ${names.join('')}`;
  });
}

it('keeps local days apart, also one of 25 hours, and dates a picture without a time by its creation', () => {
  // Clocks there go back on 2024-10-27. A day of 24 hours from midnight would end at 23:00 and
  // lose b. The zone must be set before the pictures are made, since their dates are read as local
  // time.
  vi.stubEnv('TZ', 'Europe/Berlin');
  const root = new TimelineRootNode();
  root.setKidNodes([
    picture('a', '2024-10-28T00:00'),
    picture('b', '2024-10-27T23:59'),
    picture('c', undefined, '2024-10-27T09:00'),
    picture('d', '2024-10-27T00:00'),
    picture('e', '2024-10-26T23:59'),
  ]);
  expect(daysOf(root)).toEqual(['10-28 a', '10-27 bcd', '10-26 e']);
});

it('continues a day with the next page, and drops it with its last picture', () => {
  const root = new TimelineRootNode();
  const pictures = ['03', '02', '02', '01'].map((day, place) =>
    picture('abcd'[place]!, `2024-05-${day}T12:00`),
  );
  // The page ends within 05-02: b comes with the first, c with the second. Both must end up in one
  // day.
  root.setKidNodes(pictures.slice(0, 2));
  root.setKidNodes(pictures);
  expect(daysOf(root)).toEqual(['05-03 a', '05-02 bc', '05-01 d']);
  // Takes a and b: 05-03 is left empty and goes, while 05-02 stays with c.
  root.removeNodes(pictures.slice(0, 2));
  expect(daysOf(root)).toEqual(['05-02 c', '05-01 d']);
  // Climbs from d to its day and on to the root, which must hold just c and d.
  expect(pictures[3]!.getParent()?.getParent()?.getKidNodes()).toEqual(pictures.slice(2));
});
