import { returnRoutes } from '../document-routes.ts';
import { saleReturnScreen } from './sale-return-screen.ts';

/** Below "sale-return". */
export const routes = returnRoutes(saleReturnScreen);
