/*
 * Builds, saves and deletes records of accounts and taxes, and works out balances from the ledger.
 * The changeKeys methods only build, from the office as it is when they are called; the save
 * methods give the same builders to RecordDesk, which passes in the office to build from. Accounts
 * are deleted directly through Books, tax transactions through the desk.
 */
import { inject, Injectable } from '@angular/core';
import type { Account } from '../../core/accounts.ts';
import { Books } from '../../store-sync/books.ts';
import { accountRecords, type AccountForm } from '../accounts.ts';
import { closingBalanceOf, openingBalanceOf, type DayRange } from '../balances.ts';
import { inputCreditRecords, taxPaymentRecords, type InputCreditForm, type TaxPaymentForm } from '../transactions.ts';
import { RecordDesk } from './record-desk.ts';

/** Accounts, customers and suppliers among them, and what is owed in taxes. */
@Injectable({ providedIn: 'root' })
export class AccountService {
  private readonly desk = inject(RecordDesk);
  private readonly books = inject(Books);

  changeKeysForApi = (form: AccountForm) => accountRecords(form, this.desk.office());
  /**
   * The builder takes the office that the desk hands over, so nothing is built before the desk
   * asks for it.
   */
  save = (form: AccountForm) => this.desk.save((office) => accountRecords(form, office));
  /** Asks nothing: the screen has done so, and knows whether the account is in use. */
  deleteAccount = (accountIdList: readonly string[]) => this.books.deleteMultipleDataToDB({ accountIdList });

  /**
   * Nothing is kept here: each call passes on the ledger rows of the current office. The same
   * holds for the closing balance.
   */
  getOpeningBalanceData = (account: Account, range: DayRange, upToTheEnd = false) =>
    openingBalanceOf(account, this.desk.office().rows('ledger'), range, upToTheEnd);
  getClosingBalanceData = (account: Account, range: DayRange, upToTheEnd = false) =>
    closingBalanceOf(account, this.desk.office().rows('ledger'), range, upToTheEnd);

  changeKeysForInputCreditApi = (form: InputCreditForm) => inputCreditRecords(form, this.desk.office());
  changeKeysForTaxPaymentApi = (form: TaxPaymentForm) => taxPaymentRecords(form, this.desk.office());
  saveInputCredit = (form: InputCreditForm) => this.desk.save((office) => inputCreditRecords(form, office));
  saveTaxPayment = (form: TaxPaymentForm) => this.desk.save((office) => taxPaymentRecords(form, office));
  taxTransactionDelete = (keys: readonly string[]) => this.desk.deleteOnDemand('taxTransaction', keys);
}
