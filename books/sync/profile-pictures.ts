import { status } from '../../protocol/wire.ts';
import { pictureIn, pictureKeys, profilePictures, type ProfilePicture } from '../records/people/profile-pictures.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import type { ServerClient } from './server-client.ts';

/** What the server is asked about a picture, and the fields of its answer that say whether and where there is one. */
const requests = {
  logo: {
    upload: 'images/upload/1',
    remove: ['GET', 'images/delete/1'],
    lookUp: 'images/getImagePath/1',
    fields: ['logoExist', 'logoPath'],
  },
  signature: {
    upload: 'images/upload/2',
    remove: ['GET', 'images/delete/2'],
    lookUp: 'images/getImagePath/2',
    fields: ['signExist', 'signPath'],
  },
  osLogo: {
    upload: 'images/upload/ecommereceLogo',
    remove: ['DELETE', 'images/delete/ecommLogo'],
    lookUp: 'images/getEcommLogo',
    fields: ['logoExist', 'logoPath'],
  },
} as const satisfies Record<ProfilePicture, object>;

const dataUrl = async (picture: Blob): Promise<string> =>
  `data:${picture.type};base64,${Buffer.from(await picture.arrayBuffer()).toString('base64')}`;

/**
 * Logo, signature and the online store's logo. The server keeps the files, each device a copy, so that documents
 * can be printed without a connection.
 */
export class ProfilePictures {
  private readonly client: ServerClient;
  private readonly books: StoredBooks;
  private readonly accessToken: () => string;

  constructor(client: ServerClient, books: StoredBooks, accessToken: () => string) {
    this.client = client;
    this.books = books;
    this.accessToken = accessToken;
  }

  /** Answers whether the server has it now. */
  async upload(kind: ProfilePicture, picture: File): Promise<boolean> {
    const body = new FormData();
    body.append('file', picture, picture.name);
    return (await this.request('POST', requests[kind].upload, body)).status === status.done;
  }

  /** Sends the copies of which the server has none. */
  async sendMissing(): Promise<void> {
    for (const kind of profilePictures) {
      const picture = pictureIn(this.books, kind);
      if (!picture || (await this.fetch(kind)) !== '') continue;
      const file = await (await fetch(picture)).blob();
      await this.upload(kind, new File([file], `${kind}.${file.type.split('/')[1]}`, { type: file.type }));
    }
  }

  async remove(kind: ProfilePicture): Promise<boolean> {
    const [method, path] = requests[kind].remove;
    return (await this.request(method, path)).status === status.done;
  }

  /** Brings the copies on this device level with the server. A copy goes only when the server says that there is none. */
  async refresh(wanted: readonly ProfilePicture[] = profilePictures): Promise<void> {
    const { orgId } = this.books;
    const pictures = await Promise.all(wanted.map(async (kind) => ({ kind, value: await this.fetch(kind) })));
    const others = pictures.filter(({ kind, value }) => value !== undefined && value !== pictureIn(this.books, kind));
    if (!others.length) return;
    // When the user has left meanwhile, the copies come with the next refresh.
    this.books.attempt((draft) => {
      for (const { kind, value } of others) {
        const uniqueIdentifier = pictureKeys[kind];
        draft.put('profileImages', { uniqueIdentifier, lastUpdatedAt: Date.now(), orgId, value });
      }
      return { status: 200 };
    });
  }

  /** The server's picture as the text of an image, empty when there is none; nothing when it cannot be told. */
  async fetch(kind: ProfilePicture): Promise<string | undefined> {
    const { lookUp, fields } = requests[kind];
    const answer = await this.request('GET', lookUp);
    if (answer['status'] !== status.done) return undefined;
    const [exists, address] = fields.map((field) => answer[field]);
    if (!exists || !address) return '';
    try {
      const reply = await fetch(String(address));
      return reply.ok ? await dataUrl(await reply.blob()) : undefined;
    } catch {
      return undefined;
    }
  }

  private request(method: string, path: string, body?: FormData) {
    const headers = { accessToken: this.accessToken(), orgId: String(this.books.orgId) };
    return this.client.request<Record<string, unknown>>(method, path, { headers, body });
  }
}
