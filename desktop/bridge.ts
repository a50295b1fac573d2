import type { Server } from 'node:http';
import { WebSocketServer, type WebSocket } from 'ws';
import {
  type RequestFrame,
  type ShellAnswer,
  type ShellChannel,
  type ShellFrame,
  type ShellMessageChannel,
  type ShellMessages,
  type ShellPayload,
  socketPath,
} from '../protocol/shell.ts';
import type { Door } from './door.ts';

/** One open page of the interface. */
export interface Page {
  tell<C extends ShellMessageChannel>(channel: C, payload: ShellMessages[C]): void;
}

export type Services = {
  [C in ShellChannel]: (payload: ShellPayload<C>, page: Page) => ShellAnswer<C> | Promise<ShellAnswer<C>>;
};

/** The socket between the pages and the shell: every request gets exactly one answer. */
export class Bridge {
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 * 1024 });

  constructor(server: Server, door: Door, services: Services, greet: (page: Page) => void) {
    server.on('upgrade', (request, connection, head) => {
      // Whoever hangs up before the answer must not end the shell.
      connection.on('error', () => connection.destroy());
      if (request.url !== socketPath || !door.knowsPage(request)) {
        connection.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
        return;
      }
      this.sockets.handleUpgrade(request, connection, head, (socket) => {
        const page = pageBehind(socket);
        socket.on('error', () => socket.terminate());
        socket.on('message', (data) => answer(socket, page, services, String(data)).catch(() => socket.terminate()));
        greet(page);
      });
    });
  }

  tellAll: Page['tell'] = (channel, payload) => {
    for (const socket of this.sockets.clients) pageBehind(socket).tell(channel, payload);
  };

  close(): void {
    for (const socket of this.sockets.clients) socket.terminate();
  }
}

const send = (socket: WebSocket, frame: ShellFrame) => socket.send(JSON.stringify(frame), () => {});

const pageBehind = (socket: WebSocket): Page => ({
  tell: (channel, payload) => send(socket, { channel, payload }),
});

async function answer(socket: WebSocket, page: Page, services: Services, text: string): Promise<void> {
  const { id, channel, payload } = JSON.parse(text) as RequestFrame;
  try {
    if (!Object.hasOwn(services, channel)) throw new Error(`The shell knows no "${channel}".`);
    const service = services[channel as ShellChannel] as (payload: unknown, page: Page) => unknown;
    send(socket, { id, answer: await service(payload, page) });
  } catch (error) {
    console.error(`${channel}:`, error);
    send(socket, { id, error: error instanceof Error ? error.message : String(error) });
  }
}
