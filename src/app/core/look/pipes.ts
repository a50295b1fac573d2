import { Pipe, type PipeTransform } from '@angular/core';
import { sortAccountGroups } from '../../../../books/core/account-kinds.ts';
import { dateText } from '../../../../books/core/date-text.ts';
import { fromToAccountNames } from '../../../../books/core/from-to-accounts.ts';
import { moneyText } from '../../../../books/core/money-text.ts';
import { searchRows } from '../../../../books/core/search.ts';

/** Amounts as the organisation writes them, without a minus. */
@Pipe({ name: 'CurrencyPipe' })
export class CurrencyPipe implements PipeTransform {
  transform = moneyText;
}

/** The date of a record; 0 stands for today. */
@Pipe({ name: 'dateFormat' })
export class DateFormatPipe implements PipeTransform {
  transform = dateText;
}

/** The rows of a short list that hold a text. */
@Pipe({ name: 'filter' })
export class FilterPipe implements PipeTransform {
  transform = searchRows;
}

/** Groups of accounts in their usual order. */
@Pipe({ name: 'sortAccounts' })
export class SortAccountsPipe implements PipeTransform {
  transform = sortAccountGroups;
}

/** The accounts of a capital transaction. */
@Pipe({ name: 'fromToAccountName' })
export class FromToAccountNamePipe implements PipeTransform {
  transform = fromToAccountNames;
}
