import { h, type FunctionalComponent } from 'vue';

/** A picture of lines on a grid of 20 × 20. The lines keep their width at every size. */
export function outline(...lines: string[]): FunctionalComponent<{ size: number }> {
  return ({ size }) =>
    h(
      'svg',
      {
        width: size,
        height: size,
        viewBox: '0 0 20 20',
        fill: 'none',
        stroke: 'currentColor',
        'stroke-width': 1.5,
        'stroke-linecap': 'round',
        'stroke-linejoin': 'round',
        'aria-hidden': true,
      },
      lines.map((d) => h('path', { d, 'vector-effect': 'non-scaling-stroke' })),
    );
}

/** A circle as a line of an outline. */
export function circle(x: number, y: number, radius: number): string {
  const half = `a${radius} ${radius} 0 0 1 `;
  return `M${x - radius} ${y}${half}${2 * radius} 0${half}${-2 * radius} 0`;
}
