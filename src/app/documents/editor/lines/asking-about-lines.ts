import { inject } from '@angular/core';
import { costOfOne } from '../../../../../books/records/stock/product-records.ts';
import { Dialogs } from '../../../core/services/dialogs.ts';
import { Lookups } from '../../../forms/lookups.ts';
import { OpenDocument } from '../open-document.ts';
import { LineDialog, type LineAnswer, type LineFigure, type LineQuestion } from './line-dialog.ts';
import type { LineDraft } from './line-draft.ts';
import { LineQuestions } from './line-questions.ts';

interface How {
  most?: LineQuestion['most'];
  /** Where the focus begins. */
  figure?: LineFigure;
  autoFocus?: string;
}

/** Puts a line on the account that it names, which may have to be made first; null when there is none in the end. */
export function bookingLines(): (draft: LineDraft) => Promise<LineDraft | null> {
  const [open, questions] = [inject(OpenDocument), inject(LineQuestions)];
  return async (draft) => {
    if (draft.product) return draft;
    const accounts = open.office().rows('account');
    const account = await questions.makeAccount(draft, open.kind.lineAccounts!);
    const isKnown = accounts.some(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount === account?.uniqueKeyOfAccount);
    if (account && !isKnown) open.choices.noteMade(account.uniqueKeyOfAccount, account);
    return account && { ...draft, product: account.uniqueKeyOfAccount, productName: account.nameOfAccount };
  };
}

/** Shows everything about a line of the open document in a dialog; nothing when the user left it as it was. */
export function askingAboutLines(): (draft: LineDraft, how?: How) => Promise<LineAnswer | undefined> {
  const [open, dialogs, lookups, book] = [inject(OpenDocument), inject(Dialogs), inject(Lookups), bookingLines()];
  // What is mostly corrected is the first figure: how many, or how much.
  const placeOf = (figure?: LineFigure) => (figure ? `[data-figure=${figure}] input` : 'app-amount-input input');
  return async (draft, { most, figure, autoFocus = placeOf(figure) } = {}) => {
    const office = open.office();
    const product = office.row('product', draft.product);
    const question: LineQuestion = {
      draft,
      decimals: open.decimals(),
      accounts: open.kind.lineAccounts && lookups.withChosen(open.choices.all(), office.account(draft.product)),
      book,
      hasDiscount: open.form().discountOnFlag === 1,
      taxesFor: (carried) => open.taxes.offered(1, carried),
      product,
      inStock: open.stock.of(product, draft.key),
      pieceMoves: open.stock.moveOf(product),
      movesStock: open.kind.movesStock,
      costOf: ({ rate, taxes }, qty) =>
        open.kind.rateField === 'purchaseRate'
          ? costOfOne({ qty, rate: rate ?? 0, taxes }, open.form().taxes, open.decimals())
          : 0,
      most,
    };
    const options = { width: '560px', autoFocus, isChosen: !!figure };
    const answer = await dialogs.open<LineAnswer>(LineDialog, question, options).result;
    if (answer && question.inStock !== undefined)
      open.stock.agreeTo(draft.product, question.inStock - (answer.draft.qty ?? 0));
    return answer;
  };
}
