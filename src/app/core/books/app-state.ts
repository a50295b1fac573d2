import { Injectable, signal } from '@angular/core';

type Slice = Readonly<Record<string, unknown>>;

/** What was last worked out for the dashboard, the notices in the header and the reports, between two looks at them. */
@Injectable({ providedIn: 'root' })
export class AppState {
  /** With `updateTimestamp`, the moment of the figures; 0 when they have to be worked out anew. */
  readonly dashboard = signal<Slice & { updateTimestamp: number }>({ updateTimestamp: 0 });
  readonly notificationData = signal<Slice>({});
  readonly reportData = signal<Slice>({});

  /** Nothing of one organisation may show in another. */
  reset(): void {
    this.dashboard.set({ updateTimestamp: 0 });
    this.notificationData.set({});
    this.reportData.set({});
  }
}
