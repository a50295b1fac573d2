import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, DestroyRef, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../core/look/icon.ts';
import { EventHub } from '../core/services/events.ts';
import { Books } from '../core/books/books.ts';
import { SessionService } from '../core/books/session.ts';
import { SyncDbService } from '../core/books/sync-db.ts';
import { SyncStatus } from '../core/sync/sync-status.ts';

/** What a synchronisation moves, kind by kind, while there are no books yet to work with. */
@Component({
  selector: 'app-syncing',
  imports: [Icon, NgTemplateOutlet, RouterLink, TranslocoPipe],
  templateUrl: './syncing.html',
  styleUrl: './syncing.css',
})
export class SyncingComponent {
  protected readonly status = inject(SyncStatus);
  protected readonly session = inject(SessionService);
  private readonly books = inject(Books);
  private readonly router = inject(Router);
  private readonly sync = inject(SyncDbService);

  protected readonly halves = computed(() => {
    const rows = this.status.rows();
    const half = Math.ceil(rows.length / 2);
    return [rows.slice(0, half), rows.slice(half)];
  });
  /** With accounts the books can be worked in, even if other records are still to come. */
  protected readonly hasBooks = computed(() => this.books.rows('account').length > 0);

  constructor() {
    // A run that failed is tried again by itself, so the end may come without anybody's doing.
    const stop = inject(EventHub).on('syncProcessComplete', (isComplete) => {
      if (isComplete) void this.router.navigateByUrl('/dashboard');
    });
    inject(DestroyRef).onDestroy(stop);
    this.start();
  }

  protected start(): void {
    void this.sync.syncData();
  }
}
