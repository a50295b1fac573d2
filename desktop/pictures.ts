import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PictureStatus, ProductPicture } from '../protocol/shell.ts';
import { readList } from '../books/core/json-text.ts';
import { clearAway } from '../books/store/held-files.ts';
import { writeWholeFile } from '../books/store/whole-file.ts';

interface Entry {
  orgId: string;
  product: string;
  status: PictureStatus;
  /** The name it had when it was picked; the file's own name is ours. */
  fileName: string;
  file: string | null;
  /** Where the server keeps the picture that it last gave for this product. */
  source: string | null;
}

const signatures = { png: Buffer.from('89504e470d0a1a0a', 'hex'), jpg: Buffer.from('ffd8ff', 'hex') };
const largest = 10_000_000;

export const picturePath = '/pictures/';

/** One picture for each product, as files, so that products show theirs without the internet. */
export class Pictures {
  private readonly folder: string;
  private readonly server: string;
  private entries: Map<string, Entry>;
  private downloads: Promise<unknown> = Promise.resolve();
  /** Files that the window was told of: only those can it have sent to the server. */
  private readonly told = new Set<string>();

  constructor(folder: string, server: string) {
    this.folder = folder;
    this.server = server;
    mkdirSync(folder, { recursive: true });
    const list = join(folder, 'list.json');
    const entries = existsSync(list) ? readList<Entry>(readFileSync(list, 'utf8')) : [];
    this.entries = new Map(entries.map((entry) => [keyOf(entry.orgId, entry.product), entry]));
  }

  /** A picture picked on this device. */
  store(orgId: string, product: string, base64: string, status: PictureStatus, fileName: string): void {
    const file = this.write(Buffer.from(base64.replace(/^data:[^,]*,/, ''), 'base64'));
    const source = this.entry(orgId, product)?.source ?? null;
    this.replace(orgId, product, { orgId, product, status, fileName, source, file });
  }

  /** Fetches the server's picture, one after the other, unless it is here already. */
  download(orgId: string, product: string, address: string, status: PictureStatus): Promise<void> {
    if (!address.startsWith(this.server)) throw new Error('Pictures come from the server only.');
    const download = this.downloads.then(async () => {
      // A picture picked here stands until the server has another than the one it replaces, at whatever address it is.
      if (this.entry(orgId, product)?.source?.endsWith(address.slice(this.server.length))) return;
      const reply = await fetch(address, { signal: AbortSignal.timeout(30_000), redirect: 'error' });
      if (!reply.ok) throw new Error(`The server answered ${reply.status} for a picture.`);
      const fileName = new URL(address).pathname.split('/').pop()!;
      const file = this.write(Buffer.from(await reply.arrayBuffer()));
      this.replace(orgId, product, { orgId, product, status, fileName, source: address, file });
    });
    this.downloads = download.catch(() => {});
    return download;
  }

  /** "toDelete": a person removed it, the server is still to hear of it. "deleted": the server has none. */
  remove(orgId: string, product: string, status: PictureStatus): void {
    const entry = this.entry(orgId, product);
    if (!entry) return;
    const sent = entry.status !== 'new';
    if (status === 'toDelete' && (sent || entry.source)) {
      this.replace(orgId, product, { ...entry, status, file: null });
    } else if (status === 'toDelete' || sent) {
      this.replace(orgId, product, null);
    }
  }

  mark(orgId: string, product: string, status: PictureStatus): void {
    const entry = this.entry(orgId, product);
    const pickedSince = entry?.status === 'new' && !this.told.has(entry.file!);
    if (entry && !pickedSince) this.replace(orgId, product, { ...entry, status });
  }

  move(from: string, to: string): void {
    for (const entry of [...this.entries.values()]) {
      if (entry.orgId !== from || !entry.file) continue;
      const bytes = readFileSync(join(this.folder, entry.file));
      this.replace(to, entry.product, { ...entry, orgId: to, status: 'new', source: null, file: this.write(bytes) });
    }
  }

  /** All of an organisation that this device is to know nothing of any more. */
  forget(orgId: string): void {
    for (const entry of [...this.entries.values()]) {
      if (entry.orgId === orgId) this.replace(orgId, entry.product, null);
    }
  }

  list(orgId: string): ProductPicture[] {
    const entries = [...this.entries.values()].filter((entry) => entry.orgId === orgId);
    for (const { file } of entries) if (file) this.told.add(file);
    return entries.map(({ product, status, fileName, file }) => ({
      orgId,
      status,
      path: file ? picturePath + file : '',
      productName: product,
      fileName,
    }));
  }

  of(orgId: string, product: string): string[] {
    const file = this.entry(orgId, product)?.file;
    return file ? [picturePath + file] : [];
  }

  /** The bytes behind an address that `list` gave out; null for every other. */
  read(file: string): Buffer | null {
    const known = [...this.entries.values()].some((entry) => entry.file === file);
    return known ? readFileSync(join(this.folder, file)) : null;
  }

  private entry(orgId: string, product: string): Entry | undefined {
    return this.entries.get(keyOf(orgId, product));
  }

  private write(bytes: Buffer): string {
    const kind = Object.entries(signatures).find(([, start]) => bytes.subarray(0, start.length).equals(start))?.[0];
    if (!kind) throw new Error('Only PNG and JPEG pictures can be kept.');
    if (bytes.length > largest) throw new Error('The picture is too large.');
    const file = `${randomUUID()}.${kind}`;
    writeFileSync(join(this.folder, file), bytes, { flush: true });
    return file;
  }

  private replace(orgId: string, product: string, entry: Entry | null): void {
    const entries = new Map(this.entries);
    if (entry) entries.set(keyOf(orgId, product), entry);
    else entries.delete(keyOf(orgId, product));
    writeWholeFile(join(this.folder, 'list.json'), JSON.stringify([...entries.values()]));
    const old = this.entry(orgId, product)?.file;
    this.entries = entries;
    if (old && old !== entry?.file) clearAway(() => rmSync(join(this.folder, old), { force: true }));
  }
}

const keyOf = (orgId: string, product: string) => `${orgId} ${product}`;
