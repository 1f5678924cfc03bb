import { store } from '@core/store';
import { bridge } from '@shared/bridge';
import type { Space } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import type { FileTask } from '@transfer/upload';

type PlacedIn = Pick<Space, 'currentPath' | 'home' | 'downloadContext'>;

/**
 * Tells the user, who may be in another program, what has become of a document, where it lies, and the way
 * there. The message waits for them, unless it names something of the safebox; several that wait become one.
 */
export function createTeller() {
  let unread = 0;
  let takeBack = () => {};

  return async (
    task: FileTask,
    space: PlacedIn,
    single: string,
    several: (count: number) => string,
  ): Promise<void> => {
    const place = `位于“${await placeOf(task, space)}”`;
    const message = `${single}，${place}`;
    if (space.downloadContext.safebox) return zvToast.info({ message, duration: 10_000 });
    bridge().app.notify(message);
    takeBack();
    unread += 1;
    zvToast.info({
      message: unread === 1 ? message : `${several(unread)}，最近一个${place}`,
      until: new Promise<void>((resolve) => (takeBack = resolve)),
      actionText: '查看',
      actionClick: () => store.dispatchIfLoaded('manager/location', task),
      onEnd: () => (unread = 0),
    });
  };
}

/** From its space down. A team's top folder has the same name as the drive's. */
async function placeOf(
  task: FileTask,
  { currentPath, home, downloadContext: { team_uin } }: PlacedIn,
): Promise<string> {
  const path = await currentPath?.(task.getFileNode().getPdirKey()).catch(() => undefined);
  const team = store.state.team?.teamList.find((each) => each.getTeamUin() === team_uin);
  const top = team?.getName() ?? home.name.replace(/^全部$/, 'Zyvo');
  return [top, ...(path ?? []).slice(1).map(({ dir_name }) => dir_name)].join('/');
}
