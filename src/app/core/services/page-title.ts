import { inject, Injectable } from '@angular/core';
import { Meta, type MetaDefinition, Title } from '@angular/platform-browser';

/** The title of the window, and what the page says about itself. */
@Injectable({ providedIn: 'root' })
export class PageTitle {
  private readonly title = inject(Title);
  private readonly meta = inject(Meta);

  set(title: string, tags: readonly MetaDefinition[] = []): void {
    this.title.setTitle(title);
    for (const tag of tags) this.meta.updateTag(tag);
  }
}
