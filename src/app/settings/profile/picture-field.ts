import { Component, computed, inject, input } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { pictureIn, type ProfilePicture } from '../../../../books/records/people/profile-pictures.ts';
import { Books } from '../../core/books/books.ts';
import { PictureSlot } from '../../core/pictures/picture-slot.ts';
import { Notices } from '../../core/services/notices.ts';
import { ProfilePictureService } from '../../forms/services/profile-pictures.ts';

/** A picture on documents. It is stored as soon as it is chosen, and sent when there is a connection. */
@Component({
  selector: 'app-picture-field',
  imports: [PictureSlot, TranslocoPipe],
  template: `
    <app-picture-slot [label]="labelKey() | transloco" [picture]="picture()" (picked)="take($event)">
      @if (picture()) {
        <button type="button" class="btn bare" (click)="take(null)">{{ 'REMOVE' | transloco }}</button>
      }
    </app-picture-slot>
  `,
})
export class PictureField {
  readonly kind = input.required<ProfilePicture>();
  readonly labelKey = input.required<string>();

  private readonly books = inject(Books);
  private readonly notices = inject(Notices);
  private readonly pictures = inject(ProfilePictureService);
  protected readonly picture = computed(() => pictureIn(this.books, this.kind()));

  constructor() {
    this.pictures.refresh();
  }

  protected async take(picture: File | null): Promise<void> {
    const isStored = await this.pictures.choose(this.kind(), picture);
    this.notices.outcome({ status: isStored ? 200 : 0 }, { key: picture ? 'PICTURE_SAVED' : 'PICTURE_REMOVED' });
  }
}
