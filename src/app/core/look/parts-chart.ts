import { Component, computed, effect, type ElementRef, input, viewChild } from '@angular/core';

/** So many parts have colours of their own, all others share the last one. */
const colours = ['--part-1', '--part-2', '--part-3', '--part-4'];
export const colourOf = (place: number): string => colours[Math.min(place, colours.length - 1)];

/** What a whole is made of. What draws it is only loaded when there is something to draw. */
@Component({
  selector: 'app-parts-chart',
  template: '<canvas #canvas width="112" height="112" aria-hidden="true"></canvas>',
  styles: ':host { flex: none; width: 112px; height: 112px; }',
})
export class PartsChart {
  readonly parts = input.required<readonly number[]>();
  /** The names of their colours, where each has its own. */
  readonly colours = input<readonly string[]>();
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  /** The books answer after each change; the picture is drawn anew only when it is another one. */
  private readonly amounts = computed(() => this.parts().map((part) => Math.max(0, part)), {
    equal: (a, b) => a.join() === b.join(),
  });

  constructor() {
    effect((onCleanup) => {
      let isOver = false;
      const amounts = this.amounts();
      const own = this.colours() ?? amounts.map((_, place) => colourOf(place));
      const canvas = this.canvas().nativeElement;
      const style = getComputedStyle(canvas);
      const drawn = import('./doughnut.ts').then(({ drawDoughnut }) =>
        isOver
          ? undefined
          : drawDoughnut(
              canvas,
              amounts,
              own.map((name) => style.getPropertyValue(name)),
            ),
      );
      onCleanup(() => {
        isOver = true;
        void drawn.then((remove) => remove?.());
      });
    });
  }
}
