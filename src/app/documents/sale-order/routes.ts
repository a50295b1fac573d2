import type { Routes } from '@angular/router';
import { documentRoutes } from '../document-routes.ts';
import { saleOrderScreen } from './sale-order-screen.ts';

/** Below "sale-order". */
export const routes: Routes = documentRoutes(saleOrderScreen);
