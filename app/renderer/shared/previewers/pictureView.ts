export interface Size {
  width: number;
  height: number;
}

const SMALLEST_SCALE = 25;

/** How one picture lies in the viewer: its zoom, its turn and its place. */
export class PictureView {
  natural: Size = { width: 0, height: 0 };
  /** In percent of the natural size. */
  scale = 100;
  rotate = 0;
  /** From the middle of the viewer, in pixels. */
  shift = { x: 0, y: 0 };
  /** The user has zoomed or dragged it. */
  private isHandled = false;
  private room: Size = { width: 0, height: 0 };

  constructor(private readonly largestScale: number) {}

  /** The picture comes, or comes in another size: then it stays as large, and where the user has put it. */
  show(natural: Size): void {
    const share = this.natural.width / natural.width;
    this.natural = natural;
    if (this.isHandled) this.scale *= share;
    else this.fit();
  }

  setRoom(room: Size): void {
    this.room = room;
    if (!this.isHandled) this.fit();
  }

  reset(): void {
    this.rotate = 0;
    this.isHandled = false;
    this.shift = { x: 0, y: 0 };
    this.fit();
  }

  zoom(step: number): void {
    const smallest = Math.min(SMALLEST_SCALE, this.fittingScale());
    const scale = this.scale + step;
    this.scale =
      step > 0
        ? Math.min(scale, this.largestScale)
        : Math.max(scale, Math.min(smallest, this.scale));
    this.isHandled = true;
  }

  moveTo(x: number, y: number): void {
    this.shift = { x, y };
    this.isHandled = true;
  }

  turn(): void {
    this.rotate -= 90;
    if (!this.isHandled) this.fit();
  }

  private fit(): void {
    this.scale = this.fittingScale();
  }

  private fittingScale(): number {
    const { natural, room } = this;
    const isOnItsSide = this.rotate % 180 !== 0;
    const [width, height] = isOnItsSide
      ? [natural.height, natural.width]
      : [natural.width, natural.height];
    const share = Math.min(1, room.width / width, room.height / height);
    return Math.max(1, Math.trunc(share * 100)) || 100;
  }
}
