import { hash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

const secret = () => randomBytes(32).toString('base64url');

const same = (one: string, other: string) =>
  timingSafeEqual(hash('sha256', one, 'buffer'), hash('sha256', other, 'buffer'));

/** Who may speak with the shell: whoever holds this run's key, in a cookie that no script can read. */
export class Door {
  /** Name and value. Cookies know no ports: two shells on one machine need two names. */
  readonly cookie: string;
  private readonly key = secret();
  readonly address: string;

  constructor(address: string) {
    this.address = address;
    this.cookie = `quirewell-${new URL(address).port}=${this.key}`;
  }

  /** For a person who opens a browser by hand, as often as wanted. */
  addressForPerson(): string {
    return `${this.address}/?key=${this.key}`;
  }

  admits(key: string): boolean {
    return same(key, this.key);
  }

  knows(request: IncomingMessage): boolean {
    return (request.headers.cookie ?? '').split(/;\s*/).some((cookie) => same(cookie, this.cookie));
  }

  /** Sockets are open to pages of every origin unless one looks. */
  knowsPage(request: IncomingMessage): boolean {
    return request.headers.origin === this.address && this.knows(request);
  }
}
