import { expect, it } from 'vitest';
import { TrayMenu } from './trayMenu';

it('takes clicks that a panel sends as a group', () => {
  const clicked: string[] = [];
  const item = (label: string, enabled: boolean) => ({
    label,
    enabled,
    click: () => void clicked.push(label),
  });
  const menu = new TrayMenu([item('show', true), item('version', false), item('quit', true)]);
  const events = [
    [1, 'hovered'],
    [2, 'clicked'],
    [3, 'clicked'],
  ];
  expect(menu.answer('EventGroup', [events])).toEqual(['ai', []]);
  expect(clicked).toEqual(['quit']);
});
