import { Directive, input, type OnDestroy, output } from '@angular/core';

/** Fires once per pause in typing. What is still waiting when the field goes away is fired then. */
@Directive({ selector: 'input[DebounceKeyUp]', host: { '(input)': 'wait($event)' } })
export class DebounceKeyUp implements OnDestroy {
  /** Milliseconds of quiet. */
  readonly debounceTime = input(500);
  readonly onEvent = output<Event>();

  private waiting: Event | null = null;
  private timer = 0;

  ngOnDestroy(): void {
    this.fire();
  }

  protected wait(event: Event): void {
    this.waiting = event;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.fire(), this.debounceTime());
  }

  private fire(): void {
    clearTimeout(this.timer);
    if (this.waiting) this.onEvent.emit(this.waiting);
    this.waiting = null;
  }
}
