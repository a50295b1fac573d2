import { status } from '../../../protocol/wire.ts';
import type { LocalBooks } from '../store-sync/local-books.ts';
import type { ServerClient } from '../store-sync/server-client.ts';

/** The organisation's own pictures; the keys are the same on every device. */
const kinds = {
  logo: {
    key: 'logo-a3ed60b4-e6b7-4ee5-b98b-eb4aa753d516',
    upload: 'images/upload/1',
    remove: ['GET', 'images/delete/1'],
    lookUp: 'images/getImagePath/1',
    fields: ['logoExist', 'logoPath'],
  },
  signature: {
    key: 'sign-ef4cdc2f-f6f9-42d8-850f-8eb6784ed49f',
    upload: 'images/upload/2',
    remove: ['GET', 'images/delete/2'],
    lookUp: 'images/getImagePath/2',
    fields: ['signExist', 'signPath'],
  },
  osLogo: {
    key: 'online-store-logo-s8965465-e6b7-4ee5-b98b-eb4aa7kadjlfn',
    upload: 'images/upload/ecommereceLogo',
    remove: ['DELETE', 'images/delete/ecommLogo'],
    lookUp: 'images/getEcommLogo',
    fields: ['logoExist', 'logoPath'],
  },
} as const;

export type ProfilePicture = keyof typeof kinds;
export const profilePictures = Object.keys(kinds) as ProfilePicture[];

async function dataUrl(picture: Blob): Promise<string> {
  let text = '';
  for (const byte of new Uint8Array(await picture.arrayBuffer())) text += String.fromCharCode(byte);
  return `data:${picture.type};base64,${btoa(text)}`;
}

/** A picture as the text of an image, empty when there is none. */
export const pictureIn = (books: Pick<LocalBooks, 'row'>, kind: ProfilePicture): string =>
  books.row('profileImages', kinds[kind].key)?.['value'] ?? '';

/**
 * Logo, signature and the online store's logo. The server keeps the files, each device a copy, so that documents
 * can be printed without a connection.
 */
export class ProfilePictures {
  private readonly client: ServerClient;
  private readonly books: LocalBooks;
  private readonly accessToken: () => string;

  constructor(client: ServerClient, books: LocalBooks, accessToken: () => string) {
    this.client = client;
    this.books = books;
    this.accessToken = accessToken;
  }

  /** Answers whether the server has it now. */
  async upload(kind: ProfilePicture, picture: File): Promise<boolean> {
    const body = new FormData();
    body.append('file', picture, picture.name);
    return (await this.request('POST', kinds[kind].upload, body)).status === status.done;
  }

  async remove(kind: ProfilePicture): Promise<boolean> {
    const [method, path] = kinds[kind].remove;
    return (await this.request(method, path)).status === status.done;
  }

  /** Brings the copies on this device level with the server. A copy goes only when the server says that there is none. */
  async refresh(wanted: readonly ProfilePicture[] = profilePictures): Promise<void> {
    const { orgId } = this.books;
    const values = await Promise.all(wanted.map((kind) => this.fetch(kind)));
    // Whoever signed in meanwhile has pictures of their own.
    if (this.books.orgId !== orgId || values.every((value) => value === undefined)) return;
    await this.books.write(['profileImages'], async (draft) => {
      for (const [place, value] of values.entries()) {
        if (value === undefined) continue;
        const { key: uniqueIdentifier } = kinds[wanted[place]];
        const present = await draft.find('profileImages', uniqueIdentifier);
        const row = { uniqueIdentifier, lastUpdatedAt: Date.now(), orgId: orgId!, value };
        await draft.put('profileImages', { ...row, _uuid: present?._uuid });
      }
      return { status: 200 };
    });
  }

  /** The server's picture as the text of an image, empty when there is none; nothing when it cannot be told. */
  async fetch(kind: ProfilePicture): Promise<string | undefined> {
    const { lookUp, fields } = kinds[kind];
    const answer = await this.request('GET', lookUp);
    if (answer['status'] !== status.done) return undefined;
    const [exists, address] = fields.map((field) => answer[field]);
    if (!exists || !address) return '';
    try {
      const reply = await fetch(String(address));
      return reply.ok ? dataUrl(await reply.blob()) : undefined;
    } catch {
      return undefined;
    }
  }

  private request(method: string, path: string, body?: FormData) {
    const headers = { accessToken: this.accessToken(), orgId: String(this.books.orgId ?? '') };
    return this.client.request<Record<string, unknown>>(method, path, { headers, body });
  }
}
