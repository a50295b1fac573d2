import type { Routes } from '@angular/router';
import { documentRoutes } from '../document-routes.ts';
import { purchaseOrderScreen } from './purchase-order-screen.ts';

/** Below "purchase-order". */
export const routes: Routes = documentRoutes(purchaseOrderScreen);
