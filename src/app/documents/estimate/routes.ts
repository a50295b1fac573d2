import type { Routes } from '@angular/router';
import { documentRoutes } from '../document-routes.ts';
import { estimateScreen } from './estimate-screen.ts';

/** Below "estimates". */
export const routes: Routes = documentRoutes(estimateScreen);
