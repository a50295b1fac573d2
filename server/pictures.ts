import { mkdir, open, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { Database, Transaction } from './database/database.ts';
import { Refusal } from './refusal.ts';
import { newSecret } from './secrets.ts';

export const largestPicture = 5_000_000;

const formats = [
  { type: 'image/png', starts: Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex') },
  { type: 'image/jpeg', starts: Buffer.from('ffd8ff', 'hex') },
];

/** Where a picture belongs: an organisation's logo, or one of the pictures of a product. */
export interface Place {
  organisation: number;
  use: 'logo' | 'signature' | 'storeLogo' | 'product' | 'storeProduct';
  /** The product's key; empty for the organisation's own pictures. */
  owner: string;
}

export interface Picture {
  id: string;
  name: string;
  type: string;
}

/** What a picture really is, whatever its name and its sender say; they must agree with it. */
export function formatOf(bytes: Buffer, claimed: string): string {
  const format = formats.find(({ starts }) => bytes.subarray(0, starts.length).equals(starts));
  if (format?.type !== claimed) throw new Refusal(400, 'Please choose a PNG or JPEG picture.');
  return format.type;
}

/** What the pictures hold. Their names are random: who knows one was told it. */
export interface PictureStore {
  add(bytes: Buffer): Promise<string>;
  /** Fails when it is not there; the rest is read while it is sent. */
  read(id: string): Promise<Readable>;
  remove(ids: readonly string[]): Promise<void>;
}

/** In the server's folder, beside its own database. */
export class PictureFiles implements PictureStore {
  private readonly folder: string;

  constructor(dataFolder: string) {
    this.folder = join(dataFolder, 'pictures');
  }

  async add(bytes: Buffer): Promise<string> {
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    const id = newSecret();
    await writeFile(join(this.folder, id), bytes, { mode: 0o600 });
    return id;
  }

  read = async (id: string): Promise<Readable> => (await open(join(this.folder, id))).createReadStream();

  async remove(ids: readonly string[]): Promise<void> {
    await Promise.all(ids.map((id) => rm(join(this.folder, id), { force: true })));
  }
}

/** In bytes, so that nobody who takes their time has a whole picture kept in memory for them. */
const partSize = 150_000;

/** In the database that several servers share, part by part. */
export class PictureRows implements PictureStore {
  private readonly database: Database;

  constructor(database: Database) {
    this.database = database;
  }

  async add(bytes: Buffer): Promise<string> {
    const id = newSecret();
    await this.database.transaction(async (transaction) => {
      for (let place = 0; place * partSize < bytes.length; place++) {
        const part = bytes.subarray(place * partSize, (place + 1) * partSize).toString('base64');
        await transaction.run('INSERT INTO picture_part (id, place, base64) VALUES (?, ?, ?)', id, place, part);
      }
    });
    return id;
  }

  async read(id: string): Promise<Readable> {
    const sql = 'SELECT MAX(place) AS last FROM picture_part WHERE id = ?';
    const { last } = (await this.database.one<{ last: number | null }>(sql, id))!;
    if (last === null) throw new Error('A picture is missing.');
    return Readable.from(this.parts(id, last), { objectMode: false });
  }

  private async *parts(id: string, last: number): AsyncGenerator<Buffer> {
    for (let place = 0; place <= last; place++) {
      const sql = 'SELECT base64 FROM picture_part WHERE id = ? AND place = ?';
      yield Buffer.from((await this.database.one<{ base64: string }>(sql, id, place))!.base64, 'base64');
    }
  }

  async remove(ids: readonly string[]): Promise<void> {
    for (const id of ids) await this.database.run('DELETE FROM picture_part WHERE id = ?', id);
  }
}

const atPlace = 'organisation = ? AND picture_use = ? AND owner = ?';

export const picturesAt = (transaction: Transaction, { organisation, use, owner }: Place): Promise<Picture[]> =>
  transaction.all<Picture>(
    `SELECT id, name, type FROM picture WHERE ${atPlace} ORDER BY added, id`,
    organisation,
    use,
    owner,
  );

export type PlacedPicture = Picture & Pick<Place, 'use' | 'owner'>;

export const allPictures = (transaction: Transaction, organisation: number): Promise<PlacedPicture[]> =>
  transaction.all<PlacedPicture>(
    'SELECT id, name, type, picture_use AS use, owner FROM picture WHERE organisation = ? ORDER BY added, id',
    organisation,
  );

/** Is another one whenever a picture of the online store has come or gone. */
export const storeState = (transaction: Transaction, organisation: number): Promise<object | undefined> =>
  transaction.one(
    `SELECT COUNT(*) AS count, MAX(added) AS last FROM picture
     WHERE organisation = ? AND picture_use IN ('storeLogo', 'storeProduct')`,
    organisation,
  );

export const addPicture = (transaction: Transaction, place: Place, picture: Picture, size: number): Promise<void> =>
  transaction.run(
    'INSERT INTO picture (id, organisation, picture_use, owner, name, type, added, size) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
    ...[picture.id, place.organisation, place.use, place.owner, picture.name, picture.type, Date.now(), size],
  );

/** Forgets the pictures of a place, or the one of that name, and answers which files are left over. */
export async function removePictures(transaction: Transaction, place: Place, name?: string): Promise<string[]> {
  const pictures = await picturesAt(transaction, place);
  const ids = pictures.filter((picture) => name === undefined || picture.name === name).map(({ id }) => id);
  for (const id of ids) await transaction.run('DELETE FROM picture WHERE id = ?', id);
  return ids;
}

export const pictureById = (transaction: Transaction, id: string): Promise<Picture | undefined> =>
  transaction.one<Picture>('SELECT id, name, type FROM picture WHERE id = ?', id);
