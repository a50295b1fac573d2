import { inject, Injectable, signal, type WritableSignal } from '@angular/core';
import { storeNames, type StoreName } from '../../../protocol/entities.ts';
import { NotificationService } from '../core/services/notification.ts';
import { isDiskFull, type Row } from './database.ts';
import type { Draft } from './draft.ts';
import { LocalBooks, type Failure } from './local-books.ts';

/** The books as the screens read them: what is computed from `rows` follows every change. */
@Injectable({ providedIn: 'root' })
export class Books extends LocalBooks {
  private readonly notices = inject(NotificationService);
  private readonly versions = new Map<StoreName, WritableSignal<number>>(storeNames.map((store) => [store, signal(0)]));

  constructor() {
    super();
    this.onChange((changes) => this.touch(changes.keys()));
  }

  override rows(store: StoreName): readonly Row[] {
    this.versions.get(store)!();
    return super.rows(store);
  }

  override row(store: StoreName, key: string): Row | undefined {
    this.versions.get(store)!();
    return super.row(store, key);
  }

  /** Every screen says what it could not store; that the disk is full is said here, because only the user can help it. */
  override async write<T extends { status: 200 }>(
    stores: readonly StoreName[],
    work: (draft: Draft) => Promise<T>,
    durability?: IDBTransactionDurability,
  ): Promise<T | Failure> {
    const answer = await super.write(stores, work, durability);
    if ('error' in answer && isDiskFull(answer.error)) this.notices.error('DISK_FULL', true);
    return answer;
  }

  override async load(orgId: number, progress?: (share: number) => void): Promise<void> {
    await super.load(orgId, progress);
    this.touch(storeNames);
  }

  override unload(): void {
    super.unload();
    this.touch(storeNames);
  }

  private touch(stores: Iterable<StoreName>): void {
    for (const store of stores) this.versions.get(store)!.update((version) => version + 1);
  }
}
