import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, request, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freePort, whenSaid } from './program.ts';

/** The server of an office, by itself. */
export class OfficeServer {
  said = '';
  address = '';
  private readonly folder = mkdtempSync(join(tmpdir(), 'quirewell-server-'));
  private process!: ChildProcess;

  async start(): Promise<void> {
    const port = await freePort();
    this.address = `http://127.0.0.1:${port}/`;
    const env = {
      PATH: process.env['PATH'],
      QUIREWELL_SERVER_PORT: String(port),
      QUIREWELL_SERVER_DATA: this.folder,
      QUIREWELL_SMTP: 'outbox',
    };
    const server = spawn(process.execPath, [join(import.meta.dirname, '../server/main.ts')], { env });
    this.process = await whenSaid(server, /http:\S+/, (text) => (this.said += text));
  }

  async stop(): Promise<void> {
    this.process.kill('SIGTERM');
    await once(this.process, 'close');
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** What becomes of a request: it is lost, or somebody else answers it. */
type Fate = 'lost' | { json?: object; html?: string };

/** The line between a device and its server. It can be cut, also for single requests. */
export class Network {
  private readonly server: string;
  private readonly fates = new Map<string, Fate>();
  /** It ends no connection by itself: what the server says of them is passed on, too. */
  private readonly line: Server = createServer({ keepAliveTimeout: 0 }, (asked, answer) => this.pass(asked, answer));
  address = '';

  constructor(server: string) {
    this.server = server;
  }

  async open(): Promise<this> {
    const port = await freePort();
    await once(this.line.listen(port, '127.0.0.1'), 'listening');
    this.address = `http://127.0.0.1:${port}/`;
    return this;
  }

  /** For one path, or for all. */
  cut(path = '', fate: Fate = 'lost'): void {
    this.fates.set(path, fate);
  }

  mend(): void {
    this.fates.clear();
  }

  close(): void {
    this.line.close();
    this.line.closeAllConnections();
  }

  private pass(asked: IncomingMessage, answer: ServerResponse): void {
    const path = asked.url!.slice(1).split('?')[0];
    const fate = this.fates.get(path) ?? this.fates.get('');
    if (fate === 'lost') return void asked.socket.destroy();
    if (fate) {
      asked.resume();
      const type = fate.json ? 'application/json' : 'text/html';
      answer.writeHead(200, { 'Content-Type': type }).end(fate.json ? JSON.stringify(fate.json) : fate.html);
      return;
    }
    const { method, headers } = asked;
    const onward = request(this.server.replace(/\/$/, '') + asked.url, { method, headers }, (reply) => {
      answer.writeHead(reply.statusCode!, reply.headers);
      reply.pipe(answer);
    });
    onward.on('error', () => answer.destroy());
    asked.pipe(onward);
  }
}
