import { DestroyRef, inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { documentEditors } from '../../../books/records/documents/document-editors.ts';
import { documentKind, type ReturnKindName } from '../../../books/records/documents/document-kinds.ts';
import type { Place } from '../core/places.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { EventHub } from '../core/services/events.ts';
import { placeOf } from './document-screen.ts';

/** How returns begin: with somebody who has bought something, or with one of their documents. */
@Injectable({ providedIn: 'root' })
export class Returns {
  private readonly dialogs = inject(Dialogs);
  private readonly events = inject(EventHub);
  private readonly router = inject(Router);

  begin(name: ReturnKindName, party: string, document?: string): void {
    void this.router.navigate([placeOf(documentEditors[name].delivered, party)], { queryParams: { document } });
  }

  /** The menu leads to a list and has it ask whose return it is. */
  waitFor(opener: NonNullable<Place['opens']>, name: ReturnKindName, list = inject(DestroyRef)): void {
    list.onDestroy(this.events.on(opener, () => void this.askWhose(name)));
  }

  private async askWhose(name: ReturnKindName): Promise<void> {
    const dialog = import('./party-dialog.ts').then((file) => file.PartyDialog);
    const question = { side: documentKind(documentKind(name).returns!.kind).side };
    const party = await this.dialogs.open<string>(dialog, question, { width: '640px', growsDown: true }).result;
    if (party) this.begin(name, party);
  }
}
