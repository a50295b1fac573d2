import { inject, Injectable } from '@angular/core';
import { BooksLine } from '../../core/books/books-line.ts';
import { sentFile } from '../../core/books/server.ts';
import { textOf } from '../../core/file-text.ts';
import type { ProfilePicture } from '../../../../books/records/people/profile-pictures.ts';

/** The organisation's own pictures, on their way to the server; the books keep a copy of them. */
@Injectable({ providedIn: 'root' })
export class ProfilePictureService {
  private readonly line = inject(BooksLine);

  /** The server's picture as the text of an image; empty when there is none, or when it cannot be told. */
  fetch = async (kind: ProfilePicture): Promise<string> =>
    (await this.line.ask('fetch-picture', kind).catch(() => null)) ?? '';

  /** Fetches what other devices have chosen. */
  refresh = (): void => void this.line.ask('refresh-pictures').catch(() => undefined);

  /** The picture from now on, or none. Answers whether it is stored; the server hears of it as soon as it can be reached. */
  async choose(kind: ProfilePicture, picture: File | null): Promise<boolean> {
    const read = async () => ({ kind, value: picture ? await textOf(picture) : '' });
    return this.line.ask('choose-picture', read()).then(
      ({ status }) => status === 200,
      () => false,
    );
  }

  /** Answers whether the server has it now. */
  upload = (kind: ProfilePicture, picture: File): Promise<boolean> =>
    this.line
      .ask(
        'upload-picture',
        sentFile(picture).then((file) => ({ kind, file })),
      )
      .catch(() => false);
}
