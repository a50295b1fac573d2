import { beforeAll, expect, test } from 'vitest';
import { entities, entityOfStore, type EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { getDefaultAccounts } from '../core/accounts/default-accounts.ts';
import { newAccount, newOpeningBalance, type Account } from '../core/accounts/accounts.ts';
import { stampOf, addDays } from '../core/days/days.ts';
import { generateUUID } from '../core/keys.ts';
import { moneyKinds, type MoneyKind, type MoneyKindName } from '../core/money/money-kinds.ts';
import { round2 } from '../core/money/rounding.ts';
import { deletionOf } from './deletion.ts';
import { StoredBooks } from '../store/stored-books.ts';
import { unbalanced } from '../store/testing.ts';
import { amounts, lineAmounts, refusalOf, sumOf, type Discount, type Tax } from './documents/amounts.ts';
import { emptyDocument, openDocument, type DocumentForm } from './documents/document-form.ts';
import { documentKinds, type PaidKindName } from './documents/document-kinds.ts';
import { returnedOf } from './documents/document-payments.ts';
import { returnables, returnedBill, returnedLine } from './documents/returned-bill.ts';
import { isReturned } from './documents/returned-lines.ts';
import { Office, type Saving } from './office.ts';
import { paymentRecord, writeOffRecords, type MoneyPaid } from './money/payment-records.ts';
import { credit, debit, opposite, type Payment, type PaymentLink, type Side, type Voucher } from './record-types.ts';
import { savings } from './savings.ts';
import { mappedAdvances } from './money/client-payments.ts';
import { setOffsOf } from './money/set-offs.ts';
import { openItems, takenBy } from './money/open-items.ts';
import { Links } from './money/settlement.ts';
import { seededRandom } from './testing.ts';
import { moneyProblem, type MoneyForm } from './money/money-form.ts';
import { moneyRecords } from './money/money-records.ts';
import { inputCreditRecords, journalRecords, taxPaymentRecords, transferRecords } from './money/transactions.ts';
import { checkIsValidLedger } from './money/voucher.ts';

/** The same documents at every run. */
const random = seededRandom(20240229);
const upTo = (count: number) => Math.floor(random() * count);
const chance = (share: number) => random() < share;
const pick = <T>(rows: readonly T[]): T => rows[upTo(rows.length)];
const money = (most: number) => round2(random() * most + 0.01);
const some = <T>(most: number, make: () => T): T[] => Array.from({ length: upTo(most + 1) }, make);

const account = (accountType: number, name: string, more: Partial<Account> = {}) =>
  newAccount({ accountType, nameOfAccount: name, orgId: 1, uniqueKeyOfAccount: name, ...more });

const parties = (accountType: number, side: Side) =>
  [0, 1, 2].map((place) => {
    const name = `party ${accountType} ${place}`;
    // The first has paid ahead, the second owes.
    const crDrType = place === 1 ? side : opposite(side);
    const opening = { uniqueKeyAccountEntity: name, createDate: 0, openingBalance: 900, crDrType };
    return account(accountType, name, {
      clientEntity: { uniqueKeyClient: `client of ${name}` } as Account['clientEntity'],
      accountOpeningBalance: place ? newOpeningBalance(opening) : null,
    });
  });
const customers = parties(12, credit);
const suppliers = parties(13, debit);
const taxes = [0, 1, 2, 3].map((place) => account(8, `tax ${place}`));
const charges = [0, 1].map((place) => account(6, `charge ${place}`));
const others = [16, 17, 15, 6, 5, 9].map((type) => account(type, `account of type ${type}`));
const builtIn = getDefaultAccounts(1);
const [sales, purchases, cash, bank] = builtIn.map((row) => row.uniqueKeyOfAccount);

const books = new StoredBooks(':memory:', 1);
const office = () => new Office(books);
const restOf = (key: string, amount: number) => office().linksOf([key]).rest(key, amount);

/** Whether payments are matched with documents. */
function track(isTracked: boolean): void {
  const deviceSettings = JSON.stringify({ invoicePaymentTracking: Number(isTracked), bookKeepingStartDate: 0 });
  books.write((draft) => draft.put('setting', { deviceSettings }));
}

function keep({ lists, remove }: Saving): void {
  const saved = books.storeMultipleDataToDB(lists, remove);
  if (saved.status !== 200) throw saved.error;
}

const day = () => stampOf(addDays('2024-01-01', upTo(365)));
const paidMoney = (): MoneyPaid => ({ account: pick([cash, bank]), amount: money(400), date: day(), note: '' });
const discount = (): Discount => (chance(0.5) ? { flat: true, value: money(3) } : { flat: false, value: money(99) });
const taxesOn = (): Tax[] =>
  taxes
    .filter(() => chance(0.3))
    .map((row) => ({ account: row.uniqueKeyOfAccount, rate: money(28), inclusive: chance(0.5) }));

function line() {
  const texts = { key: generateUUID('Line'), productName: '', productCode: '', description: '', unit: '' };
  const typed = { qty: money(9), rate: money(150), discount: chance(0.3) ? discount() : null, taxes: taxesOn() };
  return { ...texts, ...typed, product: 'p', listItemCustomField: '', ...lineAmounts(typed, office().settings) };
}

/** What was bought without goods, from a supplier or for cash. */
function fillExpense(document: DocumentForm): DocumentForm {
  const isOwed = chance(0.5);
  const amountLine = () => ({
    ...line(),
    product: pick(others.slice(4)).uniqueKeyOfAccount,
    discount: null,
    ...lineAmounts({ qty: 1, rate: money(900), taxes: taxesOn() }, office().settings),
  });
  return {
    ...document,
    party: isOwed ? pick(suppliers).uniqueKeyOfAccount : null,
    paidFrom: isOwed ? null : pick([cash, bank]),
    createDate: day(),
    lines: [amountLine(), ...some(2, amountLine)],
    taxes: taxesOn(),
    paidNow: isOwed ? some(2, paidMoney) : [],
    useAdvances: chance(0.5),
  };
}

function fill(kind: PaidKindName, document: DocumentForm): DocumentForm {
  if (kind === 'expense') return fillExpense(document);
  const onBill = chance(0.5);
  return {
    ...document,
    party: document.party ?? pick(kind === 'sale' ? customers : suppliers).uniqueKeyOfAccount,
    goodsAccount: kind === 'sale' ? sales : purchases,
    createDate: day(),
    lines: [line(), ...some(3, line)].map((row) =>
      onBill ? { ...row, ...lineAmounts({ ...row, discount: null }, office().settings), discount: null } : row,
    ),
    discount: onBill && chance(0.5) ? discount() : null,
    taxes: taxesOn(),
    charges: charges
      .filter(() => chance(0.3))
      .map((row) => ({ account: row.uniqueKeyOfAccount, name: '', amount: money(30) })),
    roundOff: chance(0.3) ? round2(random() - 0.5) : 0,
    paidNow: some(2, paidMoney),
    useAdvances: chance(0.5),
  };
}

function saveDocument(kind: PaidKindName): void {
  const known = chance(0.4) && books.rows(kind).length ? pick(books.rows(kind)) : null;
  // What has come back holds its document as it is.
  const stored = known && isReturned(kind, known.uniqueKey, office()) ? null : known;
  const document = fill(kind, stored ? openDocument(kind, stored as never, office()) : emptyDocument(kind));
  const figures = amounts({ ...document, isTaxedByLine: kind === 'expense' }, office().settings);
  if (refusalOf(document, figures)) return;
  // Who lowers a document below what was given up of it has to take that back.
  const writtenOff = office().naming('writeOff', document.key);
  const withoutWriteOffs = sumOf(writtenOff, ({ amount }) => amount) > figures.total;
  keep(savings[kind]({ ...document, withoutWriteOffs }, office()));

  const record = books.row(kind, document.key)!;
  const { ledgerDetailList } = record.ledgerEntity as Voucher;
  expect(record.amount).toBe(figures.total);
  expect(ledgerDetailList).toContainEqual(
    expect.objectContaining({
      uniqueKeyAccount: document.party ?? document.paidFrom,
      drCrType: documentKinds[kind].side,
      amount: record.amount,
    }),
  );
  if (office().linksPayments) expect(record.balance).toBe(restOf(document.key, record.amount));
}

const header = () => ({ key: generateUUID('Transaction'), number: null, date: day(), notes: '' });
const somewhere = () => pick(others).uniqueKeyOfAccount;

function saveMoney(): void {
  const kind = pick(Object.keys(moneyKinds) as MoneyKindName[]);
  const { money: side, onCredit }: MoneyKind = moneyKinds[kind];
  const party = onCredit && chance(0.5) ? pick(side === debit ? customers : suppliers) : null;
  const store = kind === 'other-income' ? 'otherIncome' : 'capitalTransaction';
  const isAlike = (row: Row) =>
    (row['capitalTransactionType'] ?? moneyKinds['other-income'].type) === moneyKinds[kind].type;
  const before = onCredit && chance(0.5) ? books.rows(store).filter(isAlike) : [];
  const key = before.length ? (pick(before)[entityOfStore(store)!.key] as string) : generateUUID('Transaction');
  // What was paid for it may be the same money as what is paid at once now.
  const made = office().linksOf([key]).of(key);
  const withdrawn = made.map((link) => link.uniqueKeyFKPaymentEntity).filter(() => chance(0.5));
  const form: MoneyForm = {
    ...header(),
    key,
    withdrawn,
    withoutWriteOffs: true,
    kind,
    account: 'account of type 16',
    counterpart: party?.uniqueKeyOfAccount ?? pick([cash, bank]),
    amount: money(900),
    extra: money(50),
    paidNow: some(2, paidMoney),
    useAdvances: chance(0.5),
  };
  // Nothing takes more off an asset than it is worth.
  if (!moneyProblem(form, office())) keep(moneyRecords(form, office()));
}

const saveOther: (() => Saving)[] = [
  () => transferRecords({ ...header(), from: cash, to: bank, amount: money(90) }, office()),
  () => {
    const [a, b] = [money(90), money(90)];
    const rows = [
      { amount: a, crDrType: debit },
      { amount: b, crDrType: debit },
      { amount: round2(a + b), crDrType: credit },
    ];
    return journalRecords(
      { ...header(), selectedAccounts: rows.map((row) => ({ ...row, uniqueKeyOfAccount: somewhere() })) },
      office(),
    );
  },
  () => {
    const amount = money(90);
    const [payable, receivable] = taxes.map((row) => [{ account: row.uniqueKeyOfAccount, amount }]);
    return inputCreditRecords({ ...header(), payableAccountList: payable, receiveAccountList: receivable }, office());
  },
  () =>
    taxPaymentRecords(
      {
        ...header(),
        formType: chance(0.5) ? 'payment-sale-tax' : 'refund-credit-tax-on-purchase',
        taxAccount: 'tax 0',
        account: cash,
        amount: money(90),
      },
      office(),
    ),
  () => {
    const [party, side] = chance(0.5) ? [pick(customers), debit] : [pick(suppliers), credit];
    return {
      lists: () => ({ paymentList: [paymentRecord(office(), side, '', paidMoney(), { party })] }),
      remove: {},
    };
  },
  () => {
    const open = office()
      .rows('sale')
      .find((row) => row.balance > 1 && restOf(row.uniqueKey, row.amount) > 1);
    // Of what, nobody says while payments are not matched.
    const document = office().linksPayments ? open?.uniqueKey : undefined;
    const form = { party: open?.uniqueKeyFKAccount ?? 'party 12 0', amount: 1, date: day(), document };
    return { lists: (numbers) => writeOffRecords(form, office(), numbers), remove: {} };
  },
];

/** Some of what was delivered comes back, and is refunded or set against other documents. */
function returned(side: Side, party: Account): string | null {
  const name = side === debit ? 'saleReturn' : 'purchaseReturn';
  const delivered = books
    .rows(documentKinds[name].returns.kind)
    .filter((row) => row.uniqueKeyFKAccount === party.uniqueKeyOfAccount);
  const find = returnables(name, office());
  const source = delivered.length ? find(pick(delivered).uniqueKey)! : null;
  const lines = [...(source?.left ?? [])]
    .filter(([, left]) => left > 0 && chance(0.7))
    .map(([key, left]) => {
      const sold = source!.form.lines.find((one) => one.key === key)!;
      return returnedLine(
        sold,
        source!.form.key,
        generateUUID('Line'),
        chance(0.5) ? left : Math.min(left, money(left)),
      );
    });
  if (!lines.length) return null;
  const { createDate } = source!.form;
  const begun = {
    ...emptyDocument(name),
    party: party.uniqueKeyOfAccount,
    createDate,
    lines,
    paidNow: some(2, paidMoney),
  };
  const { totals, ...bill } = returnedBill(begun, find);
  keep(savings[name]({ ...begun, ...bill, setOffs: chance(0.5) ? null : [] }, office()));
  const record = books.row(name, begun.key)!;
  expect(record.amount).toBe(totals[source!.form.key]);
  if (office().linksPayments) expect(record.balance).toBe(restOf(begun.key, record.amount));
  return begun.key;
}

/** What is open of a customer or supplier is settled in every way that there is. */
function settleSomething(): void {
  const side = pick([debit, credit]);
  const party = pick(side === debit ? customers : suppliers).uniqueKeyOfAccount;
  const account = office().account(party)!;
  const own = office()
    .unsettled('payment', account.clientEntity!.uniqueKeyClient)
    .filter((payment) => payment.crDrType === side);
  const payment = chance(0.4) && own.length ? pick(own).uniqueKeyPayment : generateUUID('Payment');
  const items = openItems(account, side, office(), office().linksOf([payment]).of(payment));
  const wishes = new Map(items.filter(() => chance(0.3)).map(({ record }) => [record, money(400)]));
  const ways: (() => void)[] = [
    () => {
      const paid = { ...paidMoney(), key: payment };
      const stored = office().row('payment', payment);
      const free = round2(paid.amount - (stored ? returnedOf(stored, office()) : 0));
      const taken = takenBy(items, free, chance(0.5) ? null : wishes);
      const settles = [...taken].map(([record, amount]) => ({ record, amount }));
      keep(savings.payment({ ...paid, side, party, settles }, office()));
      if (!office().linksPayments) return;
      const used = round2(sumOf(settles, ({ amount }) => amount));
      expect(books.facts.links.restOf(payment)).toBe(round2(paid.amount - used));
    },
    () => {
      const item = openItems(account, side, office())[0];
      if (!item) return;
      const form = { party, side, record: item.record, advances: [], paid: null, writeOff: { date: day() } };
      const paid = { ...paidMoney(), amount: round2(item.open / 2) || item.open };
      keep(savings.documentPayment(side === debit ? { ...form, paid } : { ...form, paid, writeOff: null }, office()));
      if (side === debit) expect(books.facts.links.restOf(item.record || party)).toBe(0);
    },
    () => {
      keep(savings.mapping({ side, parties: [party] }, office()));
      expect(mappedAdvances(account, side, office()).parts).toEqual([]);
    },
    () => {
      const record = returned(side, account);
      if (!record) return;
      for (const most of [money(300), money(300)]) {
        const { items: against, free } = setOffsOf(record, office());
        const taken = takenBy(against, Math.min(free, most), null);
        keep(
          savings.setOff({ record, against: [...taken].map(([key, amount]) => ({ record: key, amount })) }, office()),
        );
      }
    },
    () => {
      if (!own.length) return;
      const { uniqueKeyPayment } = pick(own);
      const form = { key: generateUUID('Receipt'), number: null, clientName: '', description: '', proposal: '' };
      keep(savings.receipt({ ...form, payment: uniqueKeyPayment }, office()));
    },
  ];
  pick(office().linksPayments ? ways : ways.slice(0, 1))();
}

/** What somebody owed or had paid ahead when the books began is corrected, whatever was settled with it. */
function correctOpening(): void {
  const { uniqueKeyOfAccount: key } = pick([...customers, ...suppliers]);
  const opening = { key, amount: chance(0.2) ? 0 : money(900), side: pick([debit, credit]) };
  keep(savings.openings({ accounts: [opening], products: [] }, office()));
}

/** Nothing is paid twice, and nothing pays more than it holds. */
function checkLinks(): void {
  const links = office().rows('paymentLink');
  const byRecord = new Links(links as PaymentLink[]);
  const held = new Map<string, number>();
  const settled = ['sale', 'saleReturn', 'purchase', 'purchaseReturn', 'expense', 'payment', 'writeOff'] as const;
  for (const store of settled) {
    for (const row of books.rows(store)) held.set(row[entityOfStore(store)!.key], row.amount);
  }
  for (const store of ['capitalTransaction', 'otherIncome', 'taxTransaction'] as const) {
    for (const row of books.rows(store))
      held.set(row[entityOfStore(store)!.key], row.ledgerEntity.ledgerDetailList[1].amount);
  }
  for (const row of office().rows('account'))
    held.set(row.uniqueKeyOfAccount, row.accountOpeningBalance?.openingBalance ?? 0);
  for (const link of links) {
    expect(link.amount).toBeGreaterThan(0);
    for (const end of [link.uniqueKeyLinkWithAccountEntity, link.uniqueKeyFKPaymentEntity]) {
      if (end) expect(held.has(end), 'a link names what exists').toBe(true);
    }
  }
  for (const [key, amount] of held) {
    expect(round2(sumOf(byRecord.of(key), (link) => link.amount))).toBeLessThanOrEqual(amount);
  }
}

/** Every voucher balances and counts once, whoever bears it. */
function checkVouchers(): void {
  const vouchers = new Map<string, Voucher>();
  for (const { store } of entities) {
    for (const { ledgerEntity } of books.rows(store)) {
      if (!ledgerEntity) continue;
      vouchers.set(ledgerEntity.uniqueKeyLedger, ledgerEntity);
      expect(checkIsValidLedger(ledgerEntity.ledgerDetailList), ledgerEntity.transactionNo).toBe(true);
    }
  }
  const posted = sumOf(books.facts.sums.all().values(), ({ debit }) => debit);
  const lines = [...vouchers.values()].flatMap((voucher) => voucher.ledgerDetailList);
  expect(posted).toBe(Math.round(sumOf(lines, (line) => (line.drCrType === debit ? line.amount * 100 : 0))));
}

/** The facts that were written with each record are those that follow from all of them. */
function checkFacts(): void {
  const before = books.facts.dump();
  books.facts.makeAnew();
  expect(books.facts.dump()).toEqual(before);
}

/** Whatever a key stands in is found by it, and nothing else. */
function checkNames(): void {
  const texts = entities.flatMap(({ store, key }) =>
    books.rows(store).map((row) => ({ key: row[key] as string, text: JSON.stringify(row) })),
  );
  const accounts = office().rows('account');
  const clients = accounts.flatMap(({ clientEntity }) => clientEntity?.uniqueKeyClient ?? []);
  for (const thing of [...accounts.map(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount), ...clients, 'p']) {
    const holding = texts.filter(({ key, text }) => key !== thing && new RegExp(`"${thing}\\\\*"`).test(text));
    const found = books.holding(thing).map(({ store, row }) => row[entityOfStore(store)!.key]);
    expect(found.sort(), thing).toEqual(holding.map(({ key }) => key).sort());
  }
}

beforeAll(() => {
  const accountList = [...builtIn, ...customers, ...suppliers, ...taxes, ...charges, ...others];
  track(true);
  books.storeMultipleDataToDB({ accountList });
});

test(
  'thousands of records balance, settle no more than there is, and leave nothing behind',
  { timeout: 600_000 },
  () => {
    for (let round = 1; round <= 3000; round++) {
      if (chance(0.6)) saveDocument(pick(['sale', 'sale', 'purchase', 'expense']));
      else if (chance(0.5)) settleSomething();
      else if (chance(0.4)) saveMoney();
      else keep(pick(saveOther)());
      if (round % 50 === 0) correctOpening();
      if (round % 100 === 0) track(round % 300 !== 0);
      if (round % 500 === 0) {
        checkLinks();
        expect(unbalanced(books)).toEqual([]);
        checkVouchers();
        checkFacts();
      }
    }
    checkNames();
    const made = entities.filter(({ store }) => store !== 'account').map(({ store, key }) => [store, key] as const);
    const remove = (store: EntityStore, key: string) => {
      const keys = books.rows(store).map((row) => row[key]);
      books.deleteMultipleDataToDB(deletionOf([[store, keys]], books));
    };

    for (const [store, key] of made) if (store !== 'payment' && store !== 'paymentLink') remove(store, key);
    const payments = books.rows('payment') as unknown as Payment[];
    expect(payments.length).toBeGreaterThan(500);
    expect(payments.every((payment) => payment.transactionType === 0 && payment.uniqueKeyClient)).toBe(true);
    // What they still pay is the balance that the books began with.
    expect(books.rows('paymentLink').filter((link) => link.uniqueKeyLinkWithAccountEntity)).toEqual([]);
    checkFacts();

    remove('payment', 'uniqueKeyPayment');
    for (const [store] of made) expect(books.rows(store), store).toEqual([]);
    expect(books.facts.sums.all()).toEqual(new Map());
  },
);
