/*
 * Runs the client beside a real file manager on a display and moves items between the two with a
 * real pointer and keys. Dragging a folder, copying a file and cutting a file must each end as a
 * download in the folder that the file manager shows. The positions depend on one another: the
 * file manager is put at a fixed place, and those of the client's items are converted from page to
 * screen coordinates.
 */
import { execFileSync, spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { fillDrive, itemNamed, localTree, namesOnScreen, openDrive } from './harness';

/** A place in the file manager where its folder has no files. */
const EMPTY = { x: 350, y: 780 };

/** A real file manager below the items that the client shows, and what moves the pointer and presses keys. */
function openFileManager(folder: string, environment: NodeJS.ProcessEnv) {
  // Keeps the GTK program from connecting to the accessibility bus.
  const env = { ...environment, GTK_A11Y: 'none', NO_AT_BRIDGE: '1' };
  const program = spawn('pcmanfm', [folder], { env, stdio: 'ignore' });
  onTestFinished(() => void program.kill());
  const act = (steps: string) =>
    execFileSync('xdotool', steps.split(' '), { env, encoding: 'utf8' }).trim();
  const window = act('search --sync --onlyvisible --class pcmanfm').split('\n')[0]!;
  // The window covers 0 to 500 across and 500 to 900 down, so the empty place at 350, 780 lies
  // inside it. Changing one means changing the other.
  act(`windowmove ${window} 0 500 windowsize ${window} 500 400`);
  const offered = () =>
    execFileSync('xclip', ['-selection', 'clipboard', '-o', '-t', 'TARGETS'], {
      env,
      encoding: 'utf8',
    });
  return { act, window, offered };
}

async function placeOnScreen(page: Page, name: string) {
  const box = (await itemNamed(page, name).getByTitle(name).boundingBox())!;
  // Page coordinates begin below the window's frame. The extra width is taken as equal borders
  // left and right, the extra height as lying wholly on top.
  const [left, top] = await page.evaluate(() => [
    screenX + (outerWidth - innerWidth) / 2,
    screenY + outerHeight - innerHeight,
  ]);
  return { x: left! + box.x + 10, y: top! + box.y + box.height / 2 };
}

it('downloads into the folder of the file manager where items are dropped or pasted', async () => {
  const drive = await openDrive({
    fill: (desktop) =>
      fillDrive(desktop, { 'Work/plan.txt': 'plan', 'a.txt': 'copied', 'b.txt': 'cut' }),
    display: true,
  });
  const { page, home, client } = drive;
  const folder = join(home, 'Downloads');
  const { act, window, offered } = openFileManager(folder, client.environment);
  const names = () => Object.keys(localTree(folder)).sort();

  const from = await placeOnScreen(page, 'Work');
  const drag = (): void => {
    act(`mousemove ${from.x} ${from.y} mousedown 1`);
    for (let step = 1; step <= 20; step++) {
      // The pointer travels during the first ten steps: at step 5 the share is 0.5 and it is
      // halfway. From step 10 on it stays over the target, where the added 0 or 1 pixel keeps it
      // moving, so the file manager goes on getting events.
      const share = Math.max(0, 1 - step / 10);
      const [x, y] = [EMPTY.x + (from.x - EMPTY.x) * share, EMPTY.y + (from.y - EMPTY.y) * share];
      // The press has brought the client forward.
      act(
        `windowraise ${window} mousemove ${Math.round(x) + (step % 2)} ${Math.round(y)} sleep 0.05`,
      );
    }
    act('mouseup 1');
  };
  // Turns a poll that runs out after 20 seconds into false instead of a failure, so the loop can
  // drag again.
  const hasArrived = () =>
    expect
      .poll(names, { timeout: 20_000 })
      .toContain('Work')
      .then(
        () => true,
        () => false,
      );
  // A file manager that is too busy to look at what comes refuses it.
  do drag();
  while (!(await hasArrived()));
  await expect.poll(names).toEqual(['Work', 'Work/plan.txt']);

  const paste = async (key: string, name: string): Promise<void> => {
    await itemNamed(page, name).click({ position: { x: 400, y: 26 } });
    await page.keyboard.press(`Control+${key}`);
    // The clipboard has to offer the files before the other window is told to paste, or the paste
    // would find the old contents.
    await expect.poll(offered).toContain('x-special/gnome-copied-files');
    // Starts waiting before the paste, so a notice that shows only briefly is not missed.
    const notice = page.getByText(`开始下载 ${name}`).waitFor();
    act(
      `windowraise ${window} windowfocus --sync ${window} mousemove ${EMPTY.x} ${EMPTY.y} click 1 key ctrl+v`,
    );
    await notice;
  };
  await paste('c', 'a.txt');
  await expect.poll(names).toEqual(['Work', 'Work/plan.txt', 'a.txt']);
  await paste('x', 'b.txt');
  await expect.poll(names).toEqual(['Work', 'Work/plan.txt', 'a.txt', 'b.txt']);
  // What was cut has left the list in the cloud, while the dragged folder and the copied file are
  // still there.
  await expect.poll(() => namesOnScreen(page)).toEqual(['Work', 'a.txt']);
});
