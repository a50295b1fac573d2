import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { IconName } from './icons.ts';

/** An icon in the size and colour of the text around it; words beside it or a label say what it means. */
@Component({
  selector: 'app-icon',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { 'aria-hidden': 'true' },
  template: '<svg><use [attr.href]="\'assets/icons.svg#\' + name()" /></svg>',
  styles: `
    :host {
      display: inline-flex;
      flex: none;
      font-size: 20px;
    }
    svg {
      width: 1em;
      height: 1em;
      fill: currentColor;
      /* The drawings are made for twice this size: a hairline keeps them as strong as the text. */
      stroke: currentColor;
      stroke-width: 16px;
    }
  `,
})
export class Icon {
  readonly name = input.required<IconName>();
}
