/*
 * Gives the shared server client the base URL from the installation's settings, once, when the
 * service is constructed.
 */
import { inject, Injectable } from '@angular/core';
import { Installation } from '../../core/services/installation.ts';
import { ServerClient } from '../server-client.ts';

/** The window's way to its server. */
@Injectable({ providedIn: 'root' })
export class DataStoreService extends ServerClient {
  constructor() {
    super(inject(Installation).settings.baseUrl);
  }
}
