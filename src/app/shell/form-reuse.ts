import { type ActivatedRouteSnapshot, BaseRouteReuseStrategy } from '@angular/router';

export const isForm = ({ routeConfig }: ActivatedRouteSnapshot): boolean =>
  !!routeConfig?.canDeactivate && !routeConfig.children;

/** Lists and reports follow their address. A form belongs to one: what was entered in it must not go on to another. */
export class FormReuse extends BaseRouteReuseStrategy {
  override shouldReuseRoute(next: ActivatedRouteSnapshot, present: ActivatedRouteSnapshot): boolean {
    return super.shouldReuseRoute(next, present) && !isForm(next);
  }
}
