/*
 * Makes ProfilePictures injectable, fed by the app's own services.
 */
import { inject, Injectable } from '@angular/core';
import { Books } from '../../store-sync/books.ts';
import { AuthService } from '../../store-sync/services/auth.ts';
import { DataStoreService } from '../../store-sync/services/data-store.ts';
import { ProfilePictures } from '../profile-pictures.ts';

@Injectable({ providedIn: 'root' })
export class ProfilePictureService extends ProfilePictures {
  constructor() {
    const auth = inject(AuthService);
    // A function, so that each request reads the token of the present login; without a login it is
    // empty.
    super(inject(DataStoreService), inject(Books), () => auth.login()?.access_token ?? '');
  }
}
