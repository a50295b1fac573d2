/*
 * Three services of one pattern, for capital and income, transfers, and journal entries. Each has
 * methods that build records from the current office without storing them, others that let
 * RecordDesk run the same builder with the office it passes in, and a deletion by keys in a store
 * of its own.
 */
import { inject, Injectable } from '@angular/core';
import {
  capitalRecords,
  incomeRecords,
  journalRecords,
  transferRecords,
  type CapitalForm,
  type IncomeForm,
  type JournalForm,
  type TransferForm,
} from '../transactions.ts';
import { RecordDesk } from './record-desk.ts';

/** Capital transactions, assets and other income. */
@Injectable({ providedIn: 'root' })
export class TransactionService {
  private readonly desk = inject(RecordDesk);

  /**
   * What save would build from the same office, for callers that need the records themselves.
   */
  changeKeysForTransactionApi = (form: CapitalForm) => capitalRecords(form, this.desk.office());
  changeKeysForIncomeApi = (form: IncomeForm) => incomeRecords(form, this.desk.office());
  save = (form: CapitalForm) => this.desk.save((office) => capitalRecords(form, office));
  /**
   * Income has a form and a builder of its own, so it cannot go through save, which expects a
   * CapitalForm.
   */
  saveIncome = (form: IncomeForm) => this.desk.save((office) => incomeRecords(form, office));
  deleteTransaction = (keys: readonly string[]) => this.desk.deleteOnDemand('transaction', keys);
}

@Injectable({ providedIn: 'root' })
export class TransferService {
  private readonly desk = inject(RecordDesk);

  changeKeysForTransferApi = (form: TransferForm) => transferRecords(form, this.desk.office());
  save = (form: TransferForm) => this.desk.save((office) => transferRecords(form, office));
  /**
   * The keys are those of transfers; the desk is told the store by name.
   */
  deleteFundTransfer = (keys: readonly string[]) => this.desk.deleteOnDemand('fundTransfer', keys);
}

@Injectable({ providedIn: 'root' })
export class JournalEntryService {
  private readonly desk = inject(RecordDesk);

  changeKeysForJournalApi = (form: JournalForm) => journalRecords(form, this.desk.office());
  save = (form: JournalForm) => this.desk.save((office) => journalRecords(form, office));
  deleteJournalData = (keys: readonly string[]) => this.desk.deleteOnDemand('journal', keys);
}
