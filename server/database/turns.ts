/** Limits how many tasks with the same name run at once. The others wait for them, but for no task with another name. */
export class Turns<Name> {
  private readonly places: number;
  private readonly queues = new Map<Name, { running: number; waiting: (() => void)[] }>();

  constructor(places: number) {
    this.places = places;
  }

  async take<T>(name: Name, work: () => Promise<T>): Promise<T> {
    const queue = this.queues.get(name) ?? { running: 0, waiting: [] };
    this.queues.set(name, queue);
    if (queue.running < this.places) queue.running++;
    else await new Promise<void>((resolve) => queue.waiting.push(resolve));
    try {
      return await work();
    } finally {
      // The next task takes over this place.
      const next = queue.waiting.shift();
      if (next) next();
      else if (!--queue.running) this.queues.delete(name);
    }
  }
}
