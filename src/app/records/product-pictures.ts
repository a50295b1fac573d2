import { status } from '../../../protocol/wire.ts';
import type { RequestOptions, ServerClient } from '../store-sync/server-client.ts';

/** Larger than any place where a product is shown. */
const longestSide = 1024;

/** The same picture, small enough to be sent and kept by the hundred. */
export async function shrink(picture: Blob): Promise<Blob> {
  const image = await createImageBitmap(picture);
  const scale = Math.min(1, longestSide / Math.max(image.width, image.height));
  if (scale === 1) return picture;
  const canvas = new OffscreenCanvas(Math.round(image.width * scale), Math.round(image.height * scale));
  const drawing = canvas.getContext('2d')!;
  drawing.imageSmoothingQuality = 'high';
  drawing.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.convertToBlob({ type: picture.type, quality: 0.85 });
}

/**
 * Products' pictures on the server. A product has one, which a new one replaces; its copy in the
 * online store has several, told apart by their names. Every call answers, also without a network.
 */
export class ProductPictures {
  private readonly client: ServerClient;
  /** The token as it is when a request goes out. */
  private readonly accessToken: () => string;

  constructor(client: ServerClient, accessToken: () => string) {
    this.client = client;
    this.accessToken = accessToken;
  }

  addPOSImageApi = (product: string, picture: Blob) => this.upload('images/AddProductImage', product, picture);

  /** The picture's address, or nothing when the product has none or nobody answers. */
  async fetchPOSProductImage(product: string): Promise<string | undefined> {
    const answer = await this.request<{ filePath: string[] }>('GET', 'images/web/getProductImage', product);
    return answer.filePath?.[0];
  }

  deleteProductImage = (product: string) => this.isDone('DELETE', 'images/delete/ProductImage', product);

  productImageUpload = (storeProduct: string, picture: File) =>
    this.upload('images/upload/ecommProduct', storeProduct, picture, picture.name);

  deleteUploadImg = (storeProduct: string, imageName: string) =>
    this.isDone('DELETE', 'images/delete/ecommProductImage', storeProduct, { headers: { imageName } });

  private async upload(path: string, uniqueKey: string, picture: Blob, name = 'product'): Promise<boolean> {
    const body = new FormData();
    // What cannot be opened here is judged by the server.
    body.append('file', await shrink(picture).catch(() => picture), name);
    return this.isDone('POST', path, uniqueKey, { body });
  }

  private async isDone(method: string, path: string, uniqueKey: string, options?: RequestOptions): Promise<boolean> {
    return (await this.request(method, path, uniqueKey, options)).status === status.done;
  }

  private request<Fields>(method: string, path: string, uniqueKey: string, { headers, body }: RequestOptions = {}) {
    return this.client.request<Fields>(method, path, {
      headers: { ...headers, uniqueKey, accessToken: this.accessToken() },
      body,
    });
  }
}
