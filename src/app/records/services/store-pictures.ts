/*
 * Sends and removes store pictures through one private request, which adds the token and turns the
 * reply into yes or no.
 */
import { inject, Injectable } from '@angular/core';
import { status } from '../../../../protocol/wire.ts';
import type { Headers } from '../../store-sync/server-client.ts';
import { AuthService } from '../../store-sync/services/auth.ts';
import { DataStoreService } from '../../store-sync/services/data-store.ts';

/**
 * The pictures of a product's copy in the online store: several, told apart by their names. Both calls answer whether
 * it is done.
 */
@Injectable({ providedIn: 'root' })
export class StorePictureService {
  private readonly client = inject(DataStoreService);
  private readonly auth = inject(AuthService);

  productImageUpload(uniqueKey: string, picture: File): Promise<boolean> {
    const body = new FormData();
    // Without a name given, FormData sends the file under its own name.
    body.append('file', picture);
    return this.request('POST', 'images/upload/ecommProduct', { uniqueKey }, body);
  }

  /**
   * The name travels as a header beside the product's key, as a product can have several pictures
   * and the key alone would not tell which one.
   */
  deleteUploadImg = (uniqueKey: string, imageName: string) =>
    this.request('DELETE', 'images/delete/ecommProductImage', { uniqueKey, imageName });

  private async request(method: string, path: string, picture: Headers, body?: FormData): Promise<boolean> {
    // The token is read for each request, so a new login counts at once; without a login it is
    // sent empty.
    const headers = { accessToken: this.auth.login()?.access_token ?? '', ...picture };
    // Any status but done answers false, without a reason.
    return (await this.client.request(method, path, { headers, body })).status === status.done;
  }
}
