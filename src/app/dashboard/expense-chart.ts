import { Component, computed, effect, type ElementRef, input, viewChild } from '@angular/core';
import type { NamedAmount } from '../../../books/reports/dashboard.ts';

/** The first three have colours of their own, all others share the last one. */
const colours = ['--part-1', '--part-2', '--part-3', '--part-4'];
export const colourOf = (place: number): string => colours[Math.min(place, colours.length - 1)];

/** What the expenses are made of. What draws it is only loaded when there is something to draw. */
@Component({
  selector: 'app-expense-chart',
  template: '<canvas #canvas width="112" height="112" aria-hidden="true"></canvas>',
  styles: ':host { flex: none; width: 112px; height: 112px; }',
})
export class ExpenseChart {
  readonly parts = input.required<readonly NamedAmount[]>();
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  /** The books answer after each change; the picture is drawn anew only when it is another one. */
  private readonly amounts = computed(() => this.parts().map(({ amount }) => Math.max(0, amount)), {
    equal: (a, b) => a.join() === b.join(),
  });

  constructor() {
    effect((onCleanup) => {
      let isOver = false;
      const amounts = this.amounts();
      const canvas = this.canvas().nativeElement;
      const style = getComputedStyle(canvas);
      const drawn = import('./doughnut.ts').then(({ drawDoughnut }) =>
        isOver
          ? undefined
          : drawDoughnut(
              canvas,
              amounts,
              amounts.map((_, place) => style.getPropertyValue(colourOf(place))),
            ),
      );
      onCleanup(() => {
        isOver = true;
        void drawn.then((remove) => remove?.());
      });
    });
  }
}
