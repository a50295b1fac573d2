import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { SentFile } from '../../../../protocol/books.ts';
import type { Answer, Headers } from '../../../../protocol/wire.ts';
import { textOf } from '../file-text.ts';
import { BooksLine } from './books-line.ts';

export interface RequestOptions {
  headers?: Headers;
  body?: object;
  /** A picture, for example. */
  file?: File;
  /** Asks for whoever is signed in. */
  isOwn?: boolean;
  /** Tells from which device it comes. */
  hasDevice?: boolean;
}

/** A file as a text that can travel with others. */
export async function sentFile(file: File): Promise<SentFile> {
  return { name: file.name, type: file.type, base64: (await textOf(file)).split(',')[1] };
}

/** The window's way to its server, which leads through the books: they know who is signed in. It never throws. */
@Injectable({ providedIn: 'root' })
export class Server {
  private readonly line = inject(BooksLine);
  private readonly texts = inject(TranslocoService);

  async request<Fields>(method: string, path: string, options: RequestOptions = {}): Promise<Answer<Fields>> {
    try {
      // Mails are written in the language of whoever asks for them.
      const headers = { 'Accept-Language': this.texts.getActiveLang(), ...options.headers };
      const read = async () => ({
        ...options,
        headers,
        method,
        path,
        file: options.file && (await sentFile(options.file)),
      });
      return (await this.line.ask('request', read())) as Answer<Fields>;
    } catch (error) {
      return { status: 0, httpError: { status: 0, message: String(error) } } as Answer<Fields>;
    }
  }

  /** The code of the country that the visitor seems to be in. */
  async country(): Promise<string> {
    return (await this.line.ask('country').catch(() => '')) || 'US';
  }
}
