import { type ActivatedRouteSnapshot, BaseRouteReuseStrategy } from '@angular/router';

/** Lists and reports follow their address. A form belongs to one: what was entered in it must not go on to another. */
export class FormReuse extends BaseRouteReuseStrategy {
  override shouldReuseRoute(next: ActivatedRouteSnapshot, present: ActivatedRouteSnapshot): boolean {
    const isForm = !!next.routeConfig?.canDeactivate && !next.routeConfig.children;
    return super.shouldReuseRoute(next, present) && !isForm;
  }
}
