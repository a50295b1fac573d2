import { returnRoutes } from '../document-routes.ts';
import { purchaseReturnScreen } from './purchase-return-screen.ts';

/** Below "purchase-return". */
export const routes = returnRoutes(purchaseReturnScreen);
