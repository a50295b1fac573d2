import { Injectable } from '@angular/core';
import { booksPath, type BooksMessages, type BooksRequests } from '../../../../protocol/books.ts';
import { Line } from '../line.ts';

/** The way to the books, which are a program of their own on this machine. */
@Injectable({ providedIn: 'root' })
export class BooksLine extends Line<BooksRequests, BooksMessages> {
  constructor() {
    super(() => new WebSocket(`ws://${location.host}${booksPath}`));
  }
}
