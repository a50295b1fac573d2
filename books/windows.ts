import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocketServer, type WebSocket } from 'ws';
import type { BooksMessages } from '../protocol/books.ts';
import { newsFrame, replyTo, type RequestFrame } from '../protocol/line.ts';
import type { Services } from './services.ts';
import type { Tell } from './open-books.ts';

/** A window's first words, as the shell passes them on after it has looked who is asking. */
export type Knock = Pick<IncomingMessage, 'headers' | 'method' | 'url'>;

/** Keeps the page's own frames small enough for whole books that are taken over. */
const largest = 64 * 1024 * 1024;

const tellTo =
  (socket: WebSocket): Tell =>
  (channel, payload) =>
    socket.send(newsFrame(channel, payload), () => {});

/** The open windows, each at the other end of a socket. */
export class Windows {
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: largest });
  private services!: Services;
  private admit!: (request: RequestFrame) => Promise<void>;
  /** A login can end before the first window has opened, which then says why it asks for the next. */
  private unheard: BooksMessages['notice'] | null = null;

  readonly tellAll: Tell = (channel, payload) => {
    if (!this.sockets.clients.size) {
      if (channel === 'notice') this.unheard = payload as BooksMessages['notice'];
      return;
    }
    const frame = newsFrame(channel, payload);
    for (const socket of this.sockets.clients) socket.send(frame, () => {});
  };

  serve(services: Services, admit: (request: RequestFrame) => Promise<void>): void {
    this.services = services;
    this.admit = admit;
  }

  takeUnheard(): BooksMessages['notice'] | null {
    const { unheard } = this;
    this.unheard = null;
    return unheard;
  }

  /** Settles when the window can be spoken to; answers the way to it. */
  receive(knock: Knock, connection: Duplex): Promise<Tell> {
    return new Promise((resolve) => {
      connection.on('error', () => connection.destroy());
      this.sockets.handleUpgrade(knock as IncomingMessage, connection, Buffer.alloc(0), (socket) => {
        socket.on('error', () => socket.terminate());
        socket.on('message', (data) => void this.answer(socket, String(data)));
        resolve(tellTo(socket));
      });
    });
  }

  private async answer(socket: WebSocket, text: string): Promise<void> {
    try {
      socket.send(await replyTo(text, this.services, tellTo(socket), this.admit), () => {});
    } catch (error) {
      console.error(error);
      socket.terminate();
    }
  }

  close(): void {
    for (const socket of this.sockets.clients) socket.terminate();
  }
}
