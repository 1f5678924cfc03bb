/*
 * Checks that a command name held by two parts is refused when the table is built, whether both
 * are quick, both slow or one of each.
 */
import { expect, it } from 'vitest';
import type { ServicePart } from '../part';
import { CommandTable } from '.';

const quick: ServicePart = { commands: { DiskRecycleClear: () => ({}) } };
const slow: ServicePart = { slowCommands: { DiskRecycleClear: () => Promise.resolve({}) } };

it.each([
  [quick, quick],
  [quick, slow],
  [slow, slow],
])('refuses a command that is registered twice (%#)', (...parts) => {
  expect(() => new CommandTable(parts)).toThrow('DiskRecycleClear is registered twice');
});
