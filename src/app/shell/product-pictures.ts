import type { Asked } from '../../../protocol/line.ts';
import type { ProductPicture, ShellChannel, ShellRequests } from '../../../protocol/shell.ts';
import { status } from '../../../protocol/wire.ts';
import { isUnsent, type Row } from '../../../protocol/rows.ts';
import type { Books } from '../core/books/books.ts';
import type { Server } from '../core/books/server.ts';

type TellShell = <C extends ShellChannel>(channel: C, payload: Asked<ShellRequests, C>) => Promise<unknown>;

/** The server's status for what it will never take. */
const refused = 400;

/**
 * Keeps the pictures of products level between the shell, which has them as files, and the server. Without a
 * connection nothing happens, and the next list from the shell brings it all up again.
 */
export class ProductPictures {
  private readonly server: Pick<Server, 'request'>;
  private readonly books: Pick<Books, 'orgId' | 'rows'>;
  private readonly tell: TellShell;
  /** Hears that the server does not take a picture. */
  private readonly warn: () => void;
  /** Where those lie, which are not sent again before the next start. */
  private readonly refused = new Set<string>();
  private work: Promise<void> = Promise.resolve();
  /** The organisation whose pictures are under way. */
  private orgId = '';

  constructor(server: ProductPictures['server'], books: ProductPictures['books'], tell: TellShell, warn: () => void) {
    this.server = server;
    this.books = books;
    this.tell = tell;
    this.warn = warn;
  }

  /** Asks the shell for its list, which `level` receives. */
  ask(): void {
    if (this.books.orgId) void this.tell('get-all-product-images-data', { orgId: this.signedIn });
  }

  /** Sends what was picked or removed here, then fetches what this device has no picture of. */
  level(pictures: readonly ProductPicture[]): Promise<void> {
    const ours = pictures.filter(({ orgId }) => orgId === this.signedIn);
    const known = new Set(ours.map(({ productName }) => productName));
    const missing = this.books.rows('product').filter((product) => !known.has(product['uniqueKeyProduct']));
    return this.next(async () => {
      for (const picture of ours) {
        if (picture.status === 'new') await this.send(picture);
        if (picture.status === 'toDelete') await this.remove(picture.productName);
      }
      await this.fetch(missing);
    });
  }

  /** Products that other devices have changed may have new pictures. */
  follow(changed: readonly Row[]): Promise<void> {
    return this.next(() => this.fetch(changed.filter((product) => !isUnsent(product))));
  }

  /** One after the other: pictures must not hold up the records. */
  private next(work: () => Promise<void>): Promise<void> {
    const orgId = this.signedIn;
    const begin = () => {
      this.orgId = orgId;
      return work();
    };
    return (this.work = this.work.then(begin).catch(console.error));
  }

  private async send({ path, productName, fileName }: ProductPicture): Promise<void> {
    if (!/\.(png|jpe?g)$/i.test(fileName) || this.refused.has(path)) return;
    const picture = await (await fetch(path)).blob();
    const file = new File([picture], fileName, { type: picture.type });
    const answer = await this.call('POST', 'images/AddProductImage', productName, file);
    if (answer?.status === refused && !answer.httpError) {
      this.refused.add(path);
      this.warn();
    }
    if (answer?.status !== status.done) return;
    await this.tell('modify-product-images-data', { key: productName, status: 'completed', orgId: this.orgId });
  }

  private async remove(product: string): Promise<void> {
    if (await this.request('DELETE', 'images/delete/ProductImage', product)) await this.forget(product);
  }

  private async fetch(products: readonly Row[]): Promise<void> {
    for (const { uniqueKeyProduct: key, imagePath } of products) {
      const answer = imagePath && (await this.request('GET', 'images/web/getProductImage', key));
      if (!answer) continue;
      const [filePath] = answer.filePath ?? [];
      if (filePath) await this.tell('download-image', { filePath, status: 'completed', key, orgId: this.orgId });
      else await this.forget(key);
    }
  }

  /** The shell keeps a picture all the same that the server is still to get. */
  private forget = (product: string) =>
    this.tell('delete-image', { fileName: product, orgId: this.orgId, status: 'deleted' });

  /** Answers nothing unless the server has done what was asked. */
  private async request(method: string, path: string, uniqueKey: string) {
    const answer = await this.call(method, path, uniqueKey);
    return answer?.status === status.done ? answer : undefined;
  }

  /** Once somebody else has signed in, nothing is asked. */
  private async call(method: string, path: string, uniqueKey: string, file?: File) {
    if (this.orgId !== this.signedIn) return undefined;
    const headers = { orgId: this.orgId, uniqueKey };
    return this.server.request<{ filePath: string[] }>(method, path, { headers, file, isOwn: true });
  }

  private get signedIn(): string {
    return String(this.books.orgId);
  }
}
