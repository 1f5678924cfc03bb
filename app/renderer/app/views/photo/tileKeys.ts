import { elementOfKey } from '@kit';

/** The arrows, Home and End move the keyboard among the buttons of the grid that hears the key. */
export function moveAmongTiles(event: KeyboardEvent): void {
  const grid = event.currentTarget as HTMLElement;
  const tiles = [...grid.children] as HTMLElement[];
  const from = tiles.indexOf(event.target as HTMLElement);
  const columns = tiles.filter(({ offsetTop }) => offsetTop === tiles[0]!.offsetTop).length;
  const places: Record<string, number> = {
    ArrowLeft: from - 1,
    ArrowRight: from + 1,
    ArrowUp: from - columns,
    ArrowDown: Math.min(from + columns, tiles.length - 1),
    Home: 0,
    End: tiles.length - 1,
  };
  const place = places[event.key];
  if (place === undefined) return;
  event.preventDefault();
  elementOfKey(event.key, grid.parentElement!, tiles, from, place)?.focus();
}
