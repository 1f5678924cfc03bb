import type { IncomingMessage, ServerResponse } from 'node:http';
import { joinCommands } from '../commands/command';

type Road = (
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
  /** What stands in place of the "*" in the road's name. */
  rest: string,
) => void | Promise<void>;

/**
 * By method and path, as "GET /disk", or by the path alone for any method. A last "*" stands for one
 * more part of the path, "**" for all that may follow.
 */
export type Roads = Record<string, Road>;

/** All roads by which the service answers. What has none is not there. */
export class RoadTable {
  private readonly roads: Roads;
  /** Beginnings of the open-ended names, the longest first. */
  private readonly beginnings: string[];

  constructor(roads: (Roads | undefined)[]) {
    this.roads = joinCommands(roads);
    this.beginnings = this.names
      .flatMap((name) => (name.endsWith('**') ? name.slice(0, -2) : []))
      .sort((one, other) => pathOf(other).length - pathOf(one).length);
  }

  get names(): string[] {
    return Object.keys(this.roads);
  }

  find(method: string, path: string): { road: Road; rest: string } | undefined {
    const last = path.lastIndexOf('/') + 1;
    const above = path.slice(0, last);
    for (const [name, rest] of [
      [path, ''],
      [`${above}*`, path.slice(last)],
    ]) {
      const road = this.at(`${method} ${name}`) ?? this.at(name);
      if (road) return { road, rest };
    }
    const isHere = (start: string) =>
      `${method} ${path}`.startsWith(start) || path.startsWith(start);
    const start = this.beginnings.find(isHere);
    if (start === undefined) return undefined;
    return { road: this.roads[`${start}**`], rest: path.slice(pathOf(start).length) };
  }

  private at(name: string): Road | undefined {
    return Object.hasOwn(this.roads, name) ? this.roads[name] : undefined;
  }
}

function pathOf(name: string): string {
  return name.slice(name.indexOf('/'));
}
