type Listener<Value> = (value: Value) => void;

/** News by name: each listener hears only what it asked for. */
export class EventChannels<Events> {
  private readonly last: Partial<Events> = {};
  private readonly listeners: { [Name in keyof Events]?: Set<Listener<Events[Name]>> } = {};

  emit<Name extends keyof Events>(name: Name, value: Events[Name]): void {
    this.last[name] = value;
    for (const listener of [...(this.listeners[name] ?? [])]) listener(value);
  }

  /** Answers how to stop listening. With `replay` the last value comes at once, if there was one. */
  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>, { replay = false } = {}): () => void {
    const listeners = (this.listeners[name] ??= new Set());
    listeners.add(listener);
    if (replay && name in this.last) listener(this.last[name]!);
    return () => listeners.delete(listener);
  }

  /** What was meant for one listener is not said again to the next. */
  forget(name: keyof Events): void {
    delete this.last[name];
  }
}
