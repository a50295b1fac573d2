import type { BooksRequests } from '../protocol/books.ts';
import type { Asked } from '../protocol/line.ts';
import type { PresentBooks } from './present-books.ts';
import { TakeOver } from './take-over.ts';

/** Books that an earlier version kept in the window; whoever was signed in there goes on here. */
export class EarlierBooks {
  private readonly present: PresentBooks;
  private coming: { from: string; takeOver: TakeOver } | null = null;

  constructor(present: PresentBooks) {
    this.present = present;
  }

  /** Answers whether a window has to send more. */
  take(part: Asked<BooksRequests, 'take-over'>): Promise<boolean> {
    const { present } = this;
    const { kept } = present.logins;
    return present.next(async () => {
      if ('from' in part) {
        this.coming?.takeOver.giveUp();
        this.coming = { from: part.from, takeOver: new TakeOver(present.library) };
        return !kept.takenFrom.includes(part.from);
      }
      const { from, takeOver } = this.coming!;
      if ('store' in part) takeOver.put(part.store, part.rows);
      else {
        await present.whileClosed(async () => {
          await takeOver.finish();
          this.coming = null;
          const known = new Set(kept.accounts.map(({ orgId }) => orgId));
          kept.keep({
            uuid: kept.uuid || from,
            login: kept.login ?? takeOver.login,
            accounts: [...kept.accounts, ...takeOver.accounts.filter(({ orgId }) => !known.has(orgId))],
            takenFrom: [...kept.takenFrom, from],
          });
        });
        present.goOn();
      }
      return true;
    });
  }
}
