import {
  type RequestFrame,
  type ShellAnswer,
  type ShellChannel,
  type ShellFrame,
  type ShellMessageChannel,
  type ShellMessages,
  type ShellPayload,
} from '../../../protocol/shell.ts';

type Listener<C extends ShellMessageChannel> = (event: MessageEvent, payload: ShellMessages[C]) => void;

/** A sign-in has one outcome; whoever waits for it must not hear of the next. */
const heardOnce: ReadonlySet<ShellMessageChannel> = new Set(['google-sign-in-callback', 'google-sign-in-failure']);
const pauses = { first: 500, longest: 30_000 };

/** The page's end of the socket to the desktop shell. It comes back by itself when the line breaks. */
export class ShellLink {
  private readonly open: () => WebSocket;
  private readonly listeners = new Map<ShellMessageChannel, Set<Listener<never>>>();
  private readonly waiting = new Map<number, { resolve(answer: unknown): void; reject(reason: Error): void }>();
  private socket: Promise<WebSocket> | null = null;
  private lastId = 0;
  private pause = pauses.first;
  private nextTry: ReturnType<typeof setTimeout> | undefined;

  constructor(open: () => WebSocket) {
    this.open = open;
  }

  connect(): void {
    this.connected().catch(() => {}); // Tried again by itself.
  }

  /** Settles exactly once: with the shell's answer, or with an error when it refuses or is gone. */
  async invokeShell<C extends ShellChannel>(channel: C, payload: ShellPayload<C>): Promise<ShellAnswer<C>> {
    const socket = await this.connected();
    const request: RequestFrame = { id: ++this.lastId, channel, payload };
    return new Promise((resolve, reject) => {
      this.waiting.set(request.id, { resolve: resolve as (answer: unknown) => void, reject });
      socket.send(JSON.stringify(request));
    });
  }

  /** Answers the way to stop listening. */
  onShellMessage<C extends ShellMessageChannel>(channel: C, listener: Listener<C>): () => void {
    const listeners = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  private connected(): Promise<WebSocket> {
    return (this.socket ??= new Promise((resolve, reject) => {
      const socket = this.open();
      socket.onopen = () => {
        this.pause = pauses.first;
        resolve(socket);
      };
      socket.onmessage = (event) => this.hear(event);
      socket.onclose = () => {
        this.socket = null;
        const gone = new Error('The desktop shell does not answer.');
        reject(gone);
        for (const request of this.waiting.values()) request.reject(gone);
        this.waiting.clear();
        clearTimeout(this.nextTry);
        this.nextTry = setTimeout(() => this.connect(), this.pause);
        this.pause = Math.min(this.pause * 2, pauses.longest);
      };
    }));
  }

  private hear(event: MessageEvent): void {
    const frame = JSON.parse(event.data) as ShellFrame;
    if ('channel' in frame) {
      const listeners = [...(this.listeners.get(frame.channel) ?? [])];
      if (heardOnce.has(frame.channel)) this.listeners.get(frame.channel)?.clear();
      for (const listener of listeners) listener(event, frame.payload as never);
      return;
    }
    const request = this.waiting.get(frame.id);
    this.waiting.delete(frame.id);
    if ('error' in frame) request?.reject(new Error(frame.error));
    else request?.resolve(frame.answer);
  }
}
