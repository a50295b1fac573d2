import { computed, signal, type Signal } from '@angular/core';

/** The rows of a list that are ticked, by their keys. */
export class Ticks {
  readonly keys = signal<ReadonlySet<string>>(new Set());
  readonly count = computed(() => this.keys().size);
  /** Whether they were ticked all at once; a few may not be tickable, and still that is all. */
  readonly isAll = signal(false);
  /** Whether the box above them is ticked; the next click on it then takes all ticks away. */
  readonly isMarked: Signal<boolean> = this.isAll;

  has(key: string): boolean {
    return this.keys().has(key);
  }

  set(key: string, isTicked: boolean): void {
    const keys = new Set(this.keys());
    if (isTicked) keys.add(key);
    else keys.delete(key);
    this.keys.set(keys);
    this.isAll.set(false);
  }

  /** Something was done with these; what was ticked meanwhile stays so. */
  clear(keys: readonly string[]): void {
    const done = new Set(keys);
    this.setAll([...this.keys()].filter((key) => !done.has(key)));
    this.isAll.set(false);
  }

  /**
   * By the box above them. In a long list it takes a moment until their keys are known: if something else is ticked by
   * then, or other rows are shown, they are not wanted any more.
   */
  async turnAll(isTicked: boolean, ask: () => Promise<readonly string[]>): Promise<void> {
    if (!isTicked) return this.setAll([]);
    const before = this.keys();
    this.isAll.set(true);
    let keys: readonly string[] = [];
    try {
      keys = await ask();
    } finally {
      if (this.keys() === before) this.setAll(keys);
    }
  }

  setAll(keys: readonly string[]): void {
    // With other ticks every row is drawn anew, and each letter of a search takes them all away.
    if (!keys.length && !this.count() && !this.isAll()) return;
    this.keys.set(new Set(keys));
    this.isAll.set(keys.length > 0);
  }
}
