import { entityOfStore } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import { returnSettlement, setOffLinks } from '../money/set-offs.ts';
import { Refused } from '../money/voucher.ts';
import { joinedLists, type Office, type Saving } from '../office.ts';
import { amounts } from './amounts.ts';
import type { DocumentForm } from './document-form.ts';
import { documentKind, type ReturnKindName } from './document-kinds.ts';
import { invoiceRecords } from './invoice-records.ts';
import { returnRefusal, roundedBack } from './returned-bill.ts';

/** Everything that saving a return stores and deletes: it names what it brings back, and pays for other documents. */
export function returnRecords(name: ReturnKindName, filledIn: DocumentForm, office: Office): Saving {
  const { store, returns } = documentKind(name);
  const { entityName } = entityOfStore(store)!;
  // More may have come back since the form was opened.
  const refusal = returnRefusal(name, filledIn, office);
  if (refusal) throw new Refused(refusal);
  const form = { ...filledIn, ...roundedBack(name, filledIn, office) };
  const party = office.account(form.party)!;
  const total = amounts(form, office.settings).total;
  const settlement = returnSettlement(name, { ...form, party, total }, office);
  const links = setOffLinks(name, { key: form.key, party }, settlement.setOffs, office);
  const goodsAccount = form.goodsAccount ?? office.systemAccount(returns!.goodsAccount) ?? null;
  const saving = invoiceRecords(name, { ...form, goodsAccount }, office, settlement);
  const named: Row = {
    [returns!.whole]: form.returned ?? null,
    [returns!.mappings]: form.lines
      .filter(({ returned }) => returned)
      .map(({ key, qty, returned }) => ({
        [returns!.document]: returned!.document,
        [returns!.returned]: form.key,
        [returns!.mappedLine]: key,
        [returns!.sourceLine]: returned!.line,
        returnedQuantity: qty,
      })),
    returnedTotals: form.givenBack,
  };
  return {
    lists: (numbers) => {
      const lists = saving.lists(numbers) as Record<string, Row[]>;
      return {
        ...lists,
        [entityName]: lists[entityName].map((record) => ({ ...record, ...named })),
        paymentLinkList: [...lists['paymentLinkList'], ...(links.paymentLinkList as unknown as Row[])],
      };
    },
    remove: joinedLists([saving.remove, { paymentLinkIdList: links.gone }]),
  };
}
