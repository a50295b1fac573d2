import { hash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/** An empty page that anybody may see: the window begins there, since everybody can read its first address. */
export const openingPath = '/opening';
/** Where a second start asks for the window of the first. */
export const frontPath = '/bring-forward';

const secret = () => randomBytes(32).toString('base64url');

const same = (one: string, other: string) =>
  timingSafeEqual(hash('sha256', one, 'buffer'), hash('sha256', other, 'buffer'));

/**
 * Who may speak with the shell: whoever shows this run's key. A page keeps it where only pages of this address and port
 * can read it. No cookie does: browsers show cookies to every port of a machine, whoever listens there.
 */
export class Door {
  /** Of the program's own window, which has a profile to itself. */
  readonly address: string;
  /**
   * Of every other browser. What it keeps for an address, scripts for example, is there again with the next run, and may be
   * from whoever has listened here meanwhile. So each run has a name that nobody can guess; browsers lead all those below
   * "localhost" to this machine.
   */
  readonly guestAddress: string;
  readonly key = secret();
  /** Each lets one browser in, once: an address stays in its history. */
  private readonly invitations = new Set<string>();
  /** Called when a browser has been let in. */
  onEntry: () => void = () => undefined;

  constructor(address: string) {
    this.address = address;
    this.guestAddress = address.replace('127.0.0.1', `${randomBytes(16).toString('hex')}.localhost`);
  }

  private get addresses(): string[] {
    return [this.address, this.guestAddress];
  }

  /** An address that opens the interface in a browser which does not know the key yet. */
  invite(): string {
    const invitation = secret();
    this.invitations.add(invitation);
    return `${this.guestAddress}/?key=${invitation}`;
  }

  /** Whether the browser may be told the key. */
  admits(invitation: string): boolean {
    const isInvited = this.invitations.delete(invitation);
    if (isInvited) this.onEntry();
    return isInvited;
  }

  /** By which address somebody has come. */
  cameTo({ headers }: IncomingMessage): string {
    return this.addresses.find((address) => address === `http://${headers.host}`) ?? this.address;
  }

  knows({ headers }: IncomingMessage): boolean {
    return same(headers.authorization ?? '', this.key);
  }

  /** Sockets are open to pages of every origin unless one looks. They carry no header but the name of a protocol. */
  knowsPage({ headers }: IncomingMessage): boolean {
    return this.addresses.includes(headers.origin ?? '') && same(headers['sec-websocket-protocol'] ?? '', this.key);
  }
}
