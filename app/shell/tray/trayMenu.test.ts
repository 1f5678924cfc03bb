/*
 * Hands the tray menu the calls of a panel directly, by member name and arguments, so no bus is
 * needed.
 */
import { expect, it } from 'vitest';
import { TrayMenu } from './trayMenu';

it('takes clicks that a panel sends as a group', () => {
  const clicked: string[] = [];
  const item = (label: string, enabled: boolean) => ({
    label,
    enabled,
    click: () => void clicked.push(label),
  });
  // The root is 0, so the items are 1, 2 and 3. Item 1 is only hovered over and item 2 is
  // disabled, which leaves the click on 3, "quit".
  const menu = new TrayMenu([item('show', true), item('version', false), item('quit', true)]);
  const events = [
    [1, 'hovered'],
    [2, 'clicked'],
    [3, 'clicked'],
  ];
  expect(menu.answer('EventGroup', [events])).toEqual(['ai', []]);
  expect(clicked).toEqual(['quit']);
});

it('shows a separator in every place where it stands', () => {
  const separator = { type: 'separator' } as const;
  // One separator object stands in two places and has to get two ids, 2 and 4.
  const menu = new TrayMenu([{ label: 'a' }, separator, { label: 'b' }, separator, { label: 'c' }]);
  const [, , [, , children]] = menu.answer('GetLayout', [0]) as [string, number, unknown[]];
  const ids = (children as { value: [id: number] }[]).map(({ value }) => value[0]);
  expect(ids).toEqual([1, 2, 3, 4, 5]);
});
