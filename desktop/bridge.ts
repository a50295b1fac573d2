import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Answered, Asked } from '../protocol/line.ts';
import { newsFrame, replyTo } from '../protocol/line.ts';
import {
  socketPath,
  type ShellChannel,
  type ShellMessageChannel,
  type ShellMessages,
  type ShellRequests,
} from '../protocol/shell.ts';
import type { Door } from './door.ts';

/** One open page of the interface. */
export interface Page {
  tell<C extends ShellMessageChannel>(channel: C, payload: ShellMessages[C]): void;
}

export type Services = {
  [C in ShellChannel]: (
    payload: Asked<ShellRequests, C>,
    page: Page,
  ) => Answered<ShellRequests, C> | Promise<Answered<ShellRequests, C>>;
};

/** Others who have a line to the pages, by their addresses. */
export type Neighbours = Readonly<Record<string, (request: IncomingMessage, connection: Duplex) => void>>;

/** The socket between the pages and the shell, and the door for all others. */
export class Bridge {
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 * 1024 });
  private isClosed = false;

  constructor(server: Server, door: Door, services: Services, neighbours: Neighbours, greet: (page: Page) => void) {
    server.on('upgrade', (request, connection, head) => {
      // Whoever hangs up before the answer must not end the shell.
      connection.on('error', () => connection.destroy());
      if (this.isClosed) return void connection.destroy();
      const neighbour = Object.hasOwn(neighbours, request.url!) ? neighbours[request.url!] : undefined;
      if (!(request.url === socketPath || neighbour) || !door.knowsPage(request)) {
        connection.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
        return;
      }
      if (neighbour) return neighbour(request, connection);
      this.sockets.handleUpgrade(request, connection, head, (socket) => {
        const page = pageBehind(socket);
        socket.on('error', () => socket.terminate());
        socket.on('message', (data) => {
          replyTo(String(data), services, page).then(
            (frame) => socket.send(frame, () => {}),
            () => socket.terminate(),
          );
        });
        greet(page);
      });
    });
  }

  tellAll: Page['tell'] = (channel, payload) => {
    for (const socket of this.sockets.clients) pageBehind(socket).tell(channel, payload);
  };

  close(): void {
    this.isClosed = true;
    for (const socket of this.sockets.clients) socket.terminate();
  }
}

const pageBehind = (socket: WebSocket): Page => ({
  tell: (channel, payload) => socket.send(newsFrame(channel, payload), () => {}),
});
