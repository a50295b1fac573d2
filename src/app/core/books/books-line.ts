import { Injectable, signal } from '@angular/core';
import { booksPath, type BooksMessages, type BooksRequests } from '../../../../protocol/books.ts';
import { Line } from '../line.ts';
import { ownSocket } from '../own-socket.ts';

/** These are also for windows whose books are closed; all else is about the books that are open. */
const forAll: readonly string[] = ['opened', 'opening'] satisfies (keyof BooksMessages)[];

/** The way to the books, which are a program of their own on this machine. */
@Injectable({ providedIn: 'root' })
export class BooksLine extends Line<BooksRequests, BooksMessages> {
  /** The books that this window shows are closed; on this device others may be open. */
  readonly isClosed = signal(false);

  constructor() {
    super(() => ownSocket(booksPath));
  }

  protected override isMeant = (channel: string): boolean => !this.isClosed() || forAll.includes(channel);
}
