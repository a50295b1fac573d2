import type { Answered, Asked, ReplyFrame, RequestFrame, Sent } from '../../../protocol/line.ts';

type Listener<Payload> = (payload: Payload) => void;

const pauses = { first: 100, longest: 10_000 };

/** The program at the other end is gone. What was asked of it may have been done all the same. */
export class LineBroken extends Error {}

/** The page's end of a socket to a program on this machine. It comes back by itself when it breaks. */
export class Line<Requests, Messages> {
  /** Whose books the page shows; every request says so, however long it takes to get through. */
  orgId?: number | null;
  private readonly open: () => WebSocket;
  private readonly hasEnded: (() => Promise<boolean>) | undefined;
  private readonly listeners = new Map<keyof Messages, Set<Listener<never>>>();
  private readonly waiting = new Map<number, { resolve(answer: unknown): void; reject(reason: Error): void }>();
  private socket: Promise<WebSocket> | null = null;
  private lastId = 0;
  private wasOpen = false;
  private pause = pauses.first;
  private nextTry: ReturnType<typeof setTimeout> | undefined;

  /** When a line that was there breaks, `hasEnded` tells whether it is over for good. */
  constructor(open: () => WebSocket, hasEnded?: () => Promise<boolean>) {
    this.open = open;
    this.hasEnded = hasEnded;
  }

  connect(): void {
    this.connected().catch(() => {}); // Tried again by itself.
  }

  /** Settles exactly once: with the answer, or with an error when it is refused or nobody is there. */
  async ask<Name extends keyof Requests & string>(
    channel: Name,
    ...[payload]: Sent<Asked<Requests, Name>>
  ): Promise<Answered<Requests, Name>> {
    const { orgId } = this;
    const [socket, sent] = await Promise.all([this.connected(), payload]);
    const request: RequestFrame = { id: ++this.lastId, channel, payload: sent, orgId };
    return new Promise((resolve, reject) => {
      this.waiting.set(request.id, { resolve: resolve as (answer: unknown) => void, reject });
      socket.send(JSON.stringify(request));
    });
  }

  /** Answers the way to stop listening. */
  on<Name extends keyof Messages>(channel: Name, listener: Listener<Messages[Name]>): () => void {
    const listeners = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  /** Whether news is for this page. */
  protected isMeant = (_channel: string): boolean => true;

  private connected(): Promise<WebSocket> {
    return (this.socket ??= new Promise((resolve, reject) => {
      const socket = this.open();
      socket.onopen = () => {
        this.pause = pauses.first;
        this.wasOpen = true;
        resolve(socket);
      };
      socket.onerror = () => {}; // Its end follows.
      socket.onmessage = (event) => this.hear(JSON.parse(event.data));
      socket.onclose = async () => {
        this.socket = null;
        const gone = new LineBroken('Nobody answers.');
        reject(gone);
        for (const request of this.waiting.values()) request.reject(gone);
        this.waiting.clear();
        if (this.wasOpen && (await this.hasEnded?.())) return;
        clearTimeout(this.nextTry);
        this.nextTry = setTimeout(() => this.connect(), this.pause);
        this.pause = Math.min(this.pause * 2, pauses.longest);
      };
    }));
  }

  private hear(frame: ReplyFrame): void {
    if ('channel' in frame) {
      if (!this.isMeant(frame.channel)) return;
      const listeners = this.listeners.get(frame.channel as keyof Messages) ?? [];
      for (const listener of [...listeners]) listener(frame.payload as never);
      return;
    }
    const request = this.waiting.get(frame.id);
    this.waiting.delete(frame.id);
    if ('error' in frame) request?.reject(new Error(frame.error));
    else request?.resolve(frame.answer);
  }
}
