import { ChangeDetectionStrategy, Component, inject, Injectable, input } from '@angular/core';
import sprite from '../../../../dist/assets/icons.svg' with { loader: 'text' };
import type { IconName } from './icons.ts';

/** All drawings, once in the page: from a file of their own, the browser reads them anew for each icon that changes. */
@Injectable({ providedIn: 'root' })
class Drawings {
  constructor() {
    document.body.insertAdjacentHTML('afterbegin', sprite);
  }
}

/** An icon in the size and colour of the text around it; words beside it or a label say what it means. */
@Component({
  selector: 'app-icon',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { 'aria-hidden': 'true' },
  template: '<svg><use [attr.href]="\'#icon-\' + name()" /></svg>',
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

  constructor() {
    inject(Drawings);
  }
}
