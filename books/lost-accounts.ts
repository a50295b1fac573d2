import type { Owner } from '../protocol/books.ts';
import { paths, status, type Headers, type Reply } from '../protocol/wire.ts';
import { openAnew } from './open-anew.ts';
import type { PresentBooks } from './present-books.ts';
import type { StoredLogin } from './store/signed-in.ts';
import { describeDevice, deviceHeaders } from './sync/device-facts.ts';
import { TakeOver } from './take-over.ts';

/** Other than 0, which says that nobody has answered. */
const notDone = -1;

/** Accounts that the server does not know any more, though their books are on this device. */
export class LostAccounts {
  private readonly present: PresentBooks;

  constructor(present: PresentBooks) {
    this.present = present;
  }

  /** The books that this address belongs to. */
  async find(email: string): Promise<Owner | null> {
    const { library, logins } = this.present;
    const wanted = email.trim().toLowerCase();
    for (const owner of library.owners()) {
      // Whom the server has just let in it knows.
      if (owner.email.toLowerCase() !== wanted || logins.answered.has(owner.orgId)) continue;
      if ((await logins.validate(owner.orgId)).status === status.booksUnknown) return owner;
    }
    return null;
  }

  /**
   * Opens the account anew on a server that has lost it, and goes on with the same books there, whoever was signed in.
   * Another device may have done so before: then the password has to be that account's, and the books of both are joined.
   */
  async openAnew(orgId: number, password: string): Promise<Reply & { orgId?: number }> {
    const { present } = this;
    const { library, logins } = present;
    const { login, device } = logins;
    const owner = library.ownerOf(orgId);
    const known = await logins.validate(orgId);
    if (!owner || known.status !== status.booksUnknown) return { status: known.httpError ? known.status : notDone };
    const { email, organisation } = owner;
    const ask = (path: string, headers: Headers, user = {}) =>
      logins.client.request<{ login_info: StoredLogin }>('POST', path, {
        headers: { ...headers, ...deviceHeaders(device) },
        body: { user, ...describeDevice(device) },
      });
    let answer = await ask(paths.register, {}, { email, pass: password, userName: organisation });
    if (answer.status === status.taken) answer = await ask(paths.login, { 'User-Name': email, Password: password });
    const { status: verdict, login_info: fresh } = answer;
    if (!fresh) return { status: verdict, ...('message' in answer && { message: answer.message }) };
    return present.next(async () => {
      // Another window may have signed somebody in meanwhile, or removed the account.
      if (logins.login !== login || !library.has(orgId)) return { status: notDone };
      const others = [login, fresh, ...logins.answered.values()];
      await present.whileClosed(() => this.moveBooks(orgId, fresh));
      const isMoved = logins.login?.user.orgId === fresh.user.orgId;
      for (const other of others) logins.giveBack(other);
      present.goOn();
      return { status: isMoved ? status.done : notDone, orgId: fresh.user.orgId };
    });
  }

  /** The file that they come from stays, in case that its server comes back. */
  private async moveBooks(from: number, to: StoredLogin): Promise<void> {
    const { library, logins, tell } = this.present;
    logins.answered.clear();
    const takeOver = new TakeOver(library);
    try {
      const books = await library.open(from);
      await openAnew(books, to.user.orgId, takeOver, (share) => tell('opening', share)).finally(() => books.close());
      await takeOver.finish();
      logins.enter({ ...to, isOnboardingCompleted: true });
      logins.kept.forget(from);
      library.forgetOwner(from);
    } catch (error) {
      console.error(error);
      takeOver.giveUp();
    }
  }
}
