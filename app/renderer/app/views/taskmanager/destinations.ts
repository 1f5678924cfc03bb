import { shallowReactive, watch } from 'vue';
import { isOfDrive, isOffline, isOfTeam, type ListedTask } from '@features/transfers';
import { driveSpace, teamSpace, type Space } from '@shared/spaces';
import { useComeBack } from '../recipe';

/** Where folders lie by now, by key. An upload itself only knows how its destination was called then. */
const places = shallowReactive(new Map<string, string>());

/** They keep to themselves where their folders lie. */
const secretHomes: Record<string, string | undefined> = { safebox: '保险箱', sharedir: '共享组' };

export function destinationText(task: ListedTask): string {
  const known = places.get(folderOf(task) ?? '') ?? task.getDestPathText();
  const place = known || (!isOffline(task) && secretHomes[task.getCategory() ?? '']) || '';
  return place.replace(/^全部/, 'Zyvo');
}

/** Asks where the shown uploads have gone: once for each folder, and anew when the user comes back. */
export function useDestinations(shown: () => ListedTask[], isActive: () => boolean): void {
  const asked = new Set<string>();
  const ask = () => {
    for (const task of shown()) {
      const [key, space] = [folderOf(task), spaceOf(task)];
      if (!key || !space || !task.isDone() || asked.has(key)) continue;
      asked.add(key);
      void findPlace(key, space, task.getDestPathText().split('/')[0]!);
    }
  };
  watch(shown, ask, { immediate: true });
  useComeBack(isActive, () => {
    asked.clear();
    ask();
  });
}

/** A path begins with the top of its space, which may be that of a team that this window hasn't heard of. */
async function findPlace(key: string, space: Space, top: string): Promise<void> {
  const path = await space.currentPath!(key).catch(() => []);
  const [first, ...names] = path.map((item) => item.dir_name);
  if (path.length > 0) places.set(key, [top || first, ...names].join('/'));
}

function folderOf(task: ListedTask): string | undefined {
  return isOffline(task) ? undefined : task.getDestDirNode?.()?.getId();
}

/** None where it can't be asked. */
function spaceOf(task: ListedTask): Space | undefined {
  if (isOffline(task) || task.getParent()) return undefined;
  if (isOfDrive(task)) return driveSpace;
  const teamUin = isOfTeam(task) ? task.getExtraInfo()?.team_uin : undefined;
  return teamUin ? teamSpace(teamUin) : undefined;
}
