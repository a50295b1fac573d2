import { Injectable } from '@angular/core';
import { booksPath, type BooksMessages, type BooksRequests } from '../../../../protocol/books.ts';
import { Line } from '../line.ts';
import { ownSocket } from '../own-socket.ts';

/** The way to the books, which are a program of their own on this machine. */
@Injectable({ providedIn: 'root' })
export class BooksLine extends Line<BooksRequests, BooksMessages> {
  constructor() {
    super(() => ownSocket(booksPath));
  }
}
