import { createServer, type AddressInfo, type Server } from 'node:net';
import { join } from 'node:path';
import type { ServerTrouble } from '../protocol/shell.ts';
import { listen } from './free-port.ts';
import { KeptProcess } from './kept-process.ts';
import type { Settings } from './settings.ts';

/** What listens here is reached at each of the machine's addresses. */
const everywhere = ['0.0.0.0', '::'];

/**
 * The server that the shell starts. Its port stays with the shell, which hands over every caller: when the server ends,
 * nobody can take its place and be sent what is meant for it.
 */
export class LocalServer {
  /** Where it is reached on this machine. */
  readonly address: string;
  /** Why it does not run, or not well. */
  trouble: ServerTrouble | null = null;
  onTrouble: (trouble: ServerTrouble | null) => void = () => undefined;
  private readonly port: Server;
  private readonly program: KeptProcess;

  static async start({ dataFolder, serverHost, serverPort }: Settings): Promise<LocalServer> {
    const port = createServer({ pauseOnConnect: true, noDelay: true });
    await listen(port, serverPort, serverHost);
    return new LocalServer(port, join(dataFolder, 'server'));
  }

  private constructor(port: Server, folder: string) {
    this.port = port;
    const { address, family, port: number } = port.address() as AddressInfo;
    // Elsewhere on this machine somebody else may listen, and be sent the passwords.
    const host = everywhere.includes(address) ? '127.0.0.1' : family === 'IPv6' ? `[${address}]` : address;
    this.address = `http://${host}:${number}/`;
    this.program = new KeptProcess({
      name: 'server',
      script: 'run-server.ts',
      environment: { QUIREWELL_SERVER_PORT: String(number), QUIREWELL_SERVER_DATA: folder },
      hear: (trouble) => {
        this.trouble = trouble as ServerTrouble | null;
        this.onTrouble(this.trouble);
      },
    });
    port.on('connection', (caller) => this.program.hand('caller', caller));
  }

  async stop(): Promise<void> {
    // Nobody waits for its end: it counts the callers that it has given away.
    this.port.close();
    await this.program.stop();
  }
}
