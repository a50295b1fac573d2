import { status } from '../../../protocol/wire.ts';
import type { Row } from '../store-sync/database.ts';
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
    const found = await Promise.all(wanted.map((kind) => this.find(kind)));
    // Whoever signed in meanwhile has pictures of their own.
    const rows = found.filter((row) => row !== undefined && row.orgId === this.books.orgId) as Row[];
    if (!rows.length) return;
    await this.books.write(['profileImages'], async (draft) => {
      for (const row of rows) {
        const present = await draft.find('profileImages', row['uniqueIdentifier']);
        await draft.put('profileImages', { ...row, _uuid: present?._uuid });
      }
      return { status: 200 };
    });
  }

  private async find(kind: ProfilePicture): Promise<Row | undefined> {
    const { key, lookUp, fields } = kinds[kind];
    const orgId = this.books.orgId!;
    const answer = await this.request('GET', lookUp);
    if (answer['status'] !== status.done) return undefined;
    const [exists, path] = fields.map((field) => answer[field]);
    try {
      const value = exists && path ? await this.fetch(String(path)) : '';
      return { uniqueIdentifier: key, lastUpdatedAt: Date.now(), orgId, value };
    } catch {
      return undefined;
    }
  }

  private async fetch(address: string): Promise<string> {
    const reply = await fetch(address);
    if (!reply.ok) throw new Error(`The picture is missing (${reply.status})`);
    return dataUrl(await reply.blob());
  }

  private request(method: string, path: string, body?: FormData) {
    const headers = { accessToken: this.accessToken(), orgId: String(this.books.orgId ?? '') };
    return this.client.request<Record<string, unknown>>(method, path, { headers, body });
  }
}
