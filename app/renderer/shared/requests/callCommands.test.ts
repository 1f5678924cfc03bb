/*
 * Makes each typed call on the main process's invokers, over the loaded core SDK, and checks that
 * the command which `callCommands` names for it goes out. The relq given to the core refuses every
 * command, so no service is needed.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { DiskInvoker, NoteInvoker, SDKRequest, TeamInvoker } from '@main/sdk';
import { loadCoreSdk } from '@native/api/core';
import type { CommandName } from '@protocol';
import { callCommands } from './callCommands';

/** One of them fits each call. */
const manyArguments = [
  [undefined, {}],
  [undefined, [{}]],
  [{}, { share_root_dir_uin: 1 }],
  ...[{}, [], 'a', undefined].map((value) => Array<unknown>(4).fill(value)),
];
/** The engine's copy of the lists answers these alone. */
const answeredHere = ['fetchDir', 'fetchDirPath'];
const sending = Object.entries(callCommands).filter(([call]) => !answeredHere.includes(call));

// Each call is tried with all seven argument lists; what throws or rejects is passed over.
it.each(sending)('sends for "%s" the command %s', async (call, command) => {
  // What doesn't fit is logged.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The relq adds a name here while it builds its rejection, so the name is kept though the
  // request fails.
  const sent = new Set<CommandName>();
  const core = new (loadCoreSdk().ZyvoSDKV8)();
  onTestFinished(() => core.destroy());
  core.registerContext({ relq: { send: (name: CommandName) => Promise.reject(sent.add(name)) } });
  const request = new SDKRequest(core, '');
  const disk = new DiskInvoker(request, { set: () => Promise.resolve() });
  const invokers = [disk, new TeamInvoker(request), new NoteInvoker(request)];
  const invoker = invokers.find((each) => call in each)!;
  for (const given of manyArguments) {
    const ask = async () => Reflect.apply(Reflect.get(invoker, call), invoker, given);
    void ask().catch(() => {});
  }
  // None of the calls was awaited, so the names are polled for. Other commands among them do no
  // harm.
  await expect.poll(() => [...sent]).toContain(command);
});
