import { afterEach, expect, test, vi } from 'vitest';
import { entityOfStore, type EntityStore } from '../protocol/entities.ts';
import type { Row } from '../protocol/rows.ts';
import { customer, supplier } from './core/accounts/account-types.ts';
import { newAccount, newOpeningBalance, type Account } from './core/accounts/accounts.ts';
import { getDefaultAccounts } from './core/accounts/default-accounts.ts';
import { addDays, stampOf } from './core/days/days.ts';
import { generateUUID } from './core/keys.ts';
import { round2 } from './core/money/rounding.ts';
import { lineAmounts, sumOf } from './records/documents/amounts.ts';
import { deliveredBill } from './records/documents/delivered-bill.ts';
import { emptyDocument, openDocument, type DocumentForm } from './records/documents/document-form.ts';
import { documentKinds, returnsOf, type DocumentKindName } from './records/documents/document-kinds.ts';
import { advancesOf, keyOfAdvance, paidWith } from './records/documents/document-payments.ts';
import { returnables, returnedBill, returnedLine } from './records/documents/returned-bill.ts';
import { incomeFormOf } from './records/money/money-form.ts';
import { openItems } from './records/money/open-items.ts';
import type { MoneyPaid } from './records/money/payment-records.ts';
import { setOffsOf } from './records/money/set-offs.ts';
import { Office } from './records/office.ts';
import { accountFormOf, inEditor, paymentFormOf } from './records/opened-forms.ts';
import { credit, debit, opposite, type Side } from './records/record-types.ts';
import type { Savings } from './records/savings.ts';
import { summariesOf } from './records/summaries.ts';
import { seededRandom } from './records/testing.ts';
import { booksServices } from './services.ts';
import type { Session } from './session.ts';
import { StoredBooks } from './store/stored-books.ts';
import { unbalanced, wrongRecords } from './store/testing.ts';

/** `SEEDS=1-300` tries others. */
const [firstSeed, lastSeed = firstSeed] = (process.env['SEEDS'] ?? '22-24').split('-').map(Number);
const seeds = Array.from({ length: lastSeed - firstSeed + 1 }, (_, place) => firstSeed + place);

let random: () => number;
let books: StoredBooks;
const upTo = (count: number) => Math.floor(random() * count);
const chance = (share: number) => random() < share;
const pick = <T>(rows: readonly T[]): T => rows[upTo(rows.length)];
const money = (most = 90) => round2(random() * most + 0.01);
const day = (from = 0) => stampOf(addDays('2026-04-01', from + upTo(5)));
const note = () => generateUUID('note');
/** Some numbers are typed, and some of those are another window's by then. */
const typedNumber = () => (chance(0.1) ? `INV-${upTo(40)}` : null);

const builtIn = getDefaultAccounts(1);
const [sales, purchases, cash, bank] = builtIn.map((row) => row.uniqueKeyOfAccount);
const others = Object.entries({ tax: 8, freight: 6, rent: 5, prizes: 6 });
const office = () => new Office(books);
const partiesOn = (side: Side): Account[] =>
  office()
    .rows('account')
    .filter(({ uniqueKeyOfAccount: key }) => key.startsWith(side === debit ? 'customer' : 'supplier'));
/** Now and then somebody sells to a supplier, or buys from a customer. */
const someone = (side: Side) => pick(partiesOn(chance(0.1) ? opposite(side) : side)).uniqueKeyOfAccount;

/** One of the last few: the windows often meet at a record. */
const any = (store: EntityStore, fits: (row: Row) => boolean = () => true): Row | undefined =>
  pick(books.rows(store).slice(-6).filter(fits));

function party(accountType: number, name: string, place: number): Account {
  const opening = { uniqueKeyAccountEntity: name, createDate: 0, openingBalance: 90, crDrType: 1 + (place % 2) };
  return newAccount({
    accountType,
    nameOfAccount: name,
    orgId: 1,
    uniqueKeyOfAccount: name,
    uniqueKeyFKOtherTable: `of ${name}`,
    clientEntity: { uniqueKeyClient: `of ${name}` } as Account['clientEntity'],
    accountOpeningBalance: place ? newOpeningBalance(opening) : null,
  });
}

/** Whether payments are matched with documents. */
function track(isTracked: boolean): void {
  const deviceSettings = { invoicePaymentTracking: Number(isTracked), bookKeepingStartDate: 0 };
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(deviceSettings) }));
}

/** Books and a clock that are the same at every run of a seed. */
function openShop(seed: number): void {
  random = seededRandom(seed);
  let now = Date.UTC(2026, 3, 20);
  vi.spyOn(Date, 'now').mockImplementation(() => now++);
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(
    (bytes) => (bytes as Uint8Array).map(() => upTo(256)) as never,
  );
  books = new StoredBooks(':memory:', 1);
  track(true);
  const accounts = others.map(([name, accountType]) =>
    newAccount({ accountType, nameOfAccount: name, orgId: 1, uniqueKeyOfAccount: name }),
  );
  const parties = [0, 1, 2].flatMap((place) => [
    party(customer, `customer ${place}`, place),
    party(supplier, `supplier ${place}`, place),
  ]);
  books.storeMultipleDataToDB({ accountList: [...builtIn, ...accounts, ...parties] });
}

interface Answer {
  status: number;
  refusal?: string;
  data?: Record<string, Row[]>;
}

/** What is filled in and stands open in a window, until somebody saves it. */
interface Waiting {
  what: string;
  save: () => Answer | Promise<Answer>;
  /** The record that it is about. */
  key: string;
  /** Payments that it names: no others come or go with it. */
  payments: readonly unknown[];
  /** Those of them that never came. */
  withdrawn?: readonly string[];
}

const services = () => {
  const explain = (error: Error) => {
    throw error;
  };
  const session = { books, device: { uuid: 'desk' }, tell: () => undefined, explain };
  return booksServices(session as unknown as Session, { geolocationUrl: '' });
};

function filledIn(kind: keyof Savings, form: Row, opened?: object, payments: readonly unknown[] = []): Waiting {
  const { key = '', withdrawn } = form;
  const named = [...payments];
  const send = (evenIfGone = false) =>
    services().save({ id: generateUUID('save'), kind, form, opened, evenIfGone } as never) as Answer | Promise<Answer>;
  return {
    key,
    withdrawn,
    payments: named,
    what: `${opened ? 'edits' : 'saves'} ${kind} ${key}`,
    // Whoever has written in what is gone by then wants it all the same.
    save: async () => {
      const answer = await send();
      if (answer.refusal !== 'DELETED_MEANWHILE') return answer;
      const again = await send(true);
      if (kind === 'payment') named.push(again.data?.['paymentList'][0]['uniqueKeyPayment']);
      return again;
    },
  };
}

const paid = (amount = money()): MoneyPaid & { key: string } => ({
  key: generateUUID('PaymentEntity'),
  account: pick([cash, bank]),
  amount,
  date: day(),
  note: '',
});
const keysOf = (payments: readonly MoneyPaid[]) => payments.map(({ key }) => key);
const perhapsPaid = (share: number) => (chance(share) ? [paid()] : []);

function line(product = 'p'): DocumentForm['lines'][number] {
  const taxes = chance(0.3) ? [{ account: 'tax', rate: 10, inclusive: chance(0.5) }] : [];
  const typed = { qty: 1 + upTo(4), rate: money(30), discount: null, taxes };
  const texts = { productName: '', productCode: '', description: '', unit: '', listItemCustomField: '' };
  return { key: generateUUID('Line'), product, ...texts, ...typed, ...lineAmounts(typed, office().settings) };
}
const lines = () => (chance(0.5) ? [line()] : [line(), line()]);

type Sold = 'sale' | 'purchase';
type Returned = 'saleReturn' | 'purchaseReturn';
const sold = (): Sold => pick(['sale', 'sale', 'purchase']);
const opened = (kind: DocumentKindName, row: Row) => inEditor(kind, openDocument(kind, row, office()), office());

function sell(kind = sold()): Waiting {
  const paidNow = perhapsPaid(0.4);
  const form = {
    ...emptyDocument(kind),
    number: typedNumber(),
    party: someone(documentKinds[kind].side),
    createDate: day(),
    paidNow,
    goodsAccount: kind === 'sale' ? sales : purchases,
    useAdvances: chance(0.4),
    lines: chance(0.8) ? lines() : [],
    charges: chance(0.2) ? [{ account: 'freight', name: '', amount: money(9) }] : [],
  };
  return filledIn(kind, { ...form, typedAmount: form.lines.length ? null : money() }, undefined, keysOf(paidNow));
}

/** A sale with what was paid for it, as the till shows it: one payment was less, or never came. */
function correctPaid(form: DocumentForm, [first]: readonly MoneyPaid[]): Waiting {
  const half = { ...first, amount: round2(first.amount / 2) || first.amount };
  const change = pick([{ paidNow: [half] }, { withdrawn: [first.key!] }]);
  return filledIn('sale', { ...form, ...change }, form, [first.key]);
}

function correct(kind = sold()): Waiting | undefined {
  const row = any(kind);
  if (!row) return undefined;
  const form = opened(kind, row);
  const before = paidWith(form.key, office());
  if (kind === 'sale' && before.length && chance(0.3)) return correctPaid(form, before);
  const paidNow = perhapsPaid(0.2);
  const links = office().linksOf([form.key]).of(form.key);
  const paidBefore = links.filter((link) => books.row('payment', link.uniqueKeyFKPaymentEntity));
  const change = pick<Partial<DocumentForm>>([
    { notes: note() },
    { discount: { flat: false, value: 50 } },
    { discount: { flat: false, value: 90 }, withoutWriteOffs: true },
    { lines: form.lines.slice(1), typedAmount: form.typedAmount && money(form.typedAmount) },
    { lines: [...form.lines, line()], typedAmount: null },
    { party: someone(documentKinds[kind].side) },
    { createDate: day(3) },
    { unlinked: paidBefore.map((link) => link.uniqueKeyLink) },
  ]);
  return filledIn(kind, { ...form, paidNow, useAdvances: chance(0.3), ...change }, form, keysOf(paidNow));
}

/** So much of an invoice or bill comes back, with all that belongs to it. */
function withBill(name: Returned, form: DocumentForm): DocumentForm {
  const find = returnables(name, office(), form.key);
  const { totals: givenBack, ...bill } = returnedBill({ ...form, givenBack: undefined }, find);
  return { ...form, ...bill, givenBack };
}

function giveBack(kind = sold()): Waiting | undefined {
  const row = any(kind);
  const name = returnsOf(kind)! as Returned;
  const source = row && returnables(name, office())(row['uniqueKey']);
  if (!source) return undefined;
  const { form, left, leftAmount } = source;
  const back = form.lines
    .filter(({ key }) => left.get(key)! > 0 && chance(0.7))
    .map((one) => returnedLine(one, form.key, generateUUID('Line'), chance(0.5) ? left.get(one.key)! : 1));
  if (!back.length && !leftAmount) return undefined;
  const paidNow = perhapsPaid(0.3);
  const begun = {
    ...emptyDocument(name),
    party: form.party,
    createDate: day(5),
    lines: back,
    paidNow,
    ...(leftAmount && { returned: form.key, typedAmount: chance(0.5) ? leftAmount : money(leftAmount) }),
    setOffs: chance(0.5) ? null : [],
  };
  return filledIn(name, withBill(name, begun), undefined, keysOf(paidNow));
}

function correctReturn(): Waiting | undefined {
  const kind = pick<Returned>(['saleReturn', 'purchaseReturn']);
  const row = any(kind);
  if (!row) return undefined;
  const form = opened(kind, row);
  const find = returnables(kind, office(), form.key);
  const fewer = form.lines.map(({ key, returned }) => {
    const one = find(returned!.document)!.form.lines.find((other) => other.key === returned!.line)!;
    return returnedLine(one, returned!.document, key, 1);
  });
  return filledIn(kind, pick([{ ...form, notes: note() }, withBill(kind, { ...form, lines: fewer })]), form);
}

/** Something is ordered, or what was ordered is invoiced. */
function order(): Waiting {
  const record = chance(0.6) ? any('saleOrder') : undefined;
  const begun = { ...emptyDocument('saleOrder'), createDate: day(), party: someone(debit), lines: lines() };
  if (!record) return filledIn('saleOrder', begun);
  const bill = deliveredBill('sale', 'saleOrder', record, record[documentKinds.saleOrder.names.lines], office());
  const own = { key: emptyDocument('sale').key, number: null, goodsAccount: sales, order: bill.key };
  return filledIn('sale', { ...bill, ...own, lines: bill.lines.map((row) => ({ ...row, key: generateUUID('Line') })) });
}

/** What was paid for something is the same money as what is paid at once now, unless it pays something else as well. */
const sameMoney = (store: EntityStore, key: string): string[] =>
  summariesOf([[store, [key]]], books)
    .flatMap((summary) => summary.paid)
    .flatMap((payment) => (payment.others.length ? [] : payment.key));

/** Rent or a prize, now or later; or it was the other way round. */
function spendOrEarn(): Waiting {
  const store = pick(['expense', 'otherIncome'] as const);
  const row = chance(0.5) ? any(store) : undefined;
  const isOwed = chance(0.5);
  const paidNow = isOwed ? perhapsPaid(0.4) : [];
  const withdrawn = row && !isOwed ? sameMoney(store, row[entityOfStore(store)!.key]) : [];
  const paying = { paidNow, withdrawn, withoutWriteOffs: chance(0.3) };
  const named = [...keysOf(paidNow), ...withdrawn];
  if (store === 'expense') {
    const form = row && opened('expense', row);
    const begun = form ?? { ...emptyDocument('expense'), createDate: day(), lines: [line('rent')] };
    const who = { party: isOwed ? someone(credit) : null, paidFrom: isOwed ? null : cash };
    return filledIn('expense', { ...begun, ...who, ...paying }, form, named);
  }
  const form = row && incomeFormOf(row as never);
  const header = { key: generateUUID('OtherIncomeEntity'), number: null, date: day(), notes: '', account: 'prizes' };
  const begun = form ?? { ...header, kind: 'other-income', amount: money() };
  return filledIn('income', { ...begun, counterpart: isOwed ? someone(debit) : cash, ...paying }, form, named);
}

function pay(): Waiting {
  const side = pick([debit, credit]);
  const row = chance(0.4) ? any('payment', ({ transactionType }) => !transactionType) : undefined;
  if (row) {
    const form = paymentFormOf(row as never, office());
    const changes = [
      { amount: money(), settles: null },
      { note: note() },
      { party: someone(form.side), settles: null },
    ];
    return filledIn('payment', { ...form, ...pick(changes) }, form, [form.key]);
  }
  const to = someone(side);
  const payment = paid();
  const [item] = openItems(office().account(to)!, side, office());
  const settles = item && chance(0.5) ? [{ record: item.record, amount: Math.min(item.open, payment.amount) }] : null;
  return filledIn('payment', { ...payment, side, party: to, settles }, undefined, [payment.key]);
}

/** One document is settled with what was paid ahead, with money, or by giving it up. */
function settle(): Waiting | undefined {
  const side = pick([debit, credit]);
  const account = office().account(someone(side))!;
  const item = pick(openItems(account, side, office()));
  if (!item) return undefined;
  const form = { party: account.uniqueKeyOfAccount, side, record: item.record, advances: [], paid: null };
  if (!office().linksPayments) {
    return filledIn('writeOff', { party: form.party, amount: item.open, date: day() });
  }
  const [advance] = advancesOf(account, side, office());
  const used = advance && chance(0.5) ? Math.min(advance.amount, item.open) : 0;
  const rest = round2(item.open - used);
  const payment = rest && chance(0.5) ? paid(Math.min(rest, money())) : null;
  const advances = used ? [{ record: keyOfAdvance(advance), amount: used }] : [];
  const writeOff = side === debit && (chance(0.5) || !(used || payment)) ? { date: day() } : null;
  return filledIn('documentPayment', { ...form, advances, paid: payment, writeOff }, undefined, [payment?.key]);
}

function match(): Waiting | undefined {
  const side = pick([debit, credit]);
  const name = pick<Returned>(['saleReturn', 'purchaseReturn']);
  const returned = any(name);
  if (!returned || chance(0.5)) return filledIn('mapping', { side, parties: [someone(side)] });
  const { items, free } = setOffsOf(returned['uniqueKey'], office());
  const against = items.slice(0, 1).map(({ record, open }) => ({ record, amount: Math.min(open, free) }));
  return chance(0.5)
    ? filledIn('allSetOffs', { party: returned['uniqueKeyFKAccount'], name })
    : filledIn('setOff', { record: returned['uniqueKey'], against });
}

const deletable: readonly EntityStore[] = [
  ...(['sale', 'purchase', 'saleReturn', 'purchaseReturn', 'saleOrder'] as const),
  ...(['expense', 'expense', 'otherIncome', 'payment', 'writeOff'] as const),
];

/** Who is asked whether something shall go is asked again when that has changed meanwhile. */
function remove(): Waiting | undefined {
  const store = pick(deletable);
  const row = any(store);
  if (!row) return undefined;
  const key: string = row[entityOfStore(store)!.key];
  const summaries = () => summariesOf([[store, [key]]], books);
  const told = summaries();
  const isAsTold = () => JSON.stringify(summaries()) === JSON.stringify(told);
  return {
    key,
    what: `deletes ${store} ${key}`,
    save: () => (isAsTold() ? (services().delete([[store, [key]]]) as Answer) : { status: 0, refusal: 'asked again' }),
    payments: [key, ...told.flatMap(({ paid: payments }) => payments.map((payment) => payment.key))],
  };
}

function merge(): Waiting | undefined {
  const [kept, duplicate] = [pick(partiesOn(pick([debit, credit]))), pick(partiesOn(pick([debit, credit])))];
  if (kept === duplicate || partiesOn(duplicate.accountType === customer ? debit : credit).length < 3) return undefined;
  const form = { kept: accountFormOf(kept, duplicate), duplicate: duplicate.uniqueKeyOfAccount };
  return filledIn('mergedAccounts', form, form);
}

function correctOpening(): Waiting {
  const opening = { key: someone(pick([debit, credit])), amount: money(), side: pick([debit, credit]) };
  return filledIn('openings', { accounts: [opening], products: [] });
}

/** How often each happens. */
const deeds: readonly [number, () => Waiting | undefined][] = [
  [20, sell],
  [25, correct],
  [15, giveBack],
  [5, correctReturn],
  [8, order],
  [20, spendOrEarn],
  [15, pay],
  [20, settle],
  [15, match],
  [25, remove],
  [2, merge],
  [2, correctOpening],
];
function begin(): Waiting | undefined {
  let place = random() * sumOf(deeds, ([weight]) => weight);
  return deeds.find(([weight]) => (place -= weight) < 0)![1]();
}

/** Every payment, and what it pays. */
const payments = () =>
  new Map(
    books.rows('payment').map((row) => {
      const key: string = row['uniqueKeyPayment'];
      const links = books.naming('paymentLink', key).filter(({ amount }) => amount);
      return [key, { row, pays: links.map((link) => link['uniqueKeyLinkWithAccountEntity'] as string) }];
    }),
  );

/** Money has moved once for each payment, and only where somebody has said so; what pays something else stays. */
function wrongMoney(before: ReturnType<typeof payments>, { key: about, payments: named, withdrawn = [] }: Waiting) {
  const now = payments();
  const inHand = sumOf([cash, bank], (key) => {
    const { debit: came, credit: went } = books.facts.sums.sumsOf(key);
    return came - went;
  });
  const moved = sumOf(now.values(), ({ row }) => Math.round((row['crDrType'] === debit ? 100 : -100) * row['amount']));
  const came = [...now].filter(([key]) => !before.has(key));
  const gone = [...before].filter(([key]) => !now.has(key));
  // What belongs to a record comes and goes with it.
  const unsaid = [...came, ...gone].filter(([key, { row }]) => !row['transactionType'] && !named.includes(key));
  const needed = gone.filter(
    ([key, { pays }]) => key !== about && pays.some((other) => other !== about && books.facts.links.isThere(other)),
  );
  const kept = withdrawn.filter((key) => now.has(key) && before.get(key)!.pays.join() === about);
  const owners = [...now.values()].flatMap(({ row }) => (row['transactionType'] ? row['otherUniqueKeyFK'] : []));
  return [
    ...(inHand === moved ? [] : [`${inHand} cents are in hand, and ${moved} were paid`]),
    ...unsaid.map(([key]) => `nobody has said anything of ${key}`),
    ...needed.map(([key, { pays }]) => `${key} is gone, and has paid ${pays.join()}`),
    ...kept.map((key) => `${key} never came, and is still there`),
    ...owners.filter((key, place) => owners.indexOf(key) < place).map((key) => `${key} was paid twice`),
  ];
}

/** What was given up of a document settles it, or is not lost. */
const lostForNothing = (): string[] =>
  books.rows('writeOff').flatMap(({ uniqueKeyWriteOff: key, uniqueKeyOtherFK: document }) => {
    const settles = books.naming('paymentLink', key).map((link) => link['uniqueKeyLinkWithAccountEntity']);
    return !document || settles.includes(document) ? [] : [`${key} outlives what was owed for ${document}`];
  });

const overReturned = (): string[] =>
  (['sale', 'purchase'] as const).flatMap((kind) =>
    books.rows(kind).flatMap(({ uniqueKey: key, amount }) => {
      const back = round2(sumOf(books.naming(returnsOf(kind)!, key), (row) => row['amount']));
      return back > amount ? [`${back} came back of ${key}, which is worth ${amount}`] : [];
    }),
  );

const givenTwice = (): string[] => {
  const numbers = books.rows('sale').map((row) => row['salesFormatNumber']);
  return numbers
    .filter((number, place) => numbers.indexOf(number) < place)
    .map((number) => `${number} was given twice`);
};

afterEach(() => {
  vi.restoreAllMocks();
  books.close();
});

test.each(seeds)('two windows do everything in the wrong order, and the books stay right: seed %i', async (seed) => {
  openShop(seed);
  const windows: (Waiting | undefined)[] = [undefined, undefined];
  const history: string[] = [];
  let window = 0;
  for (let step = 0; step < 500; step++) {
    if (step % 100 === 70) track(false);
    if (step % 100 === 99) track(true);
    // While somebody works in one, the form in the other grows old.
    if (chance(0.2)) window = 1 - window;
    const open = windows[window];
    windows[window] = open ? undefined : begin();
    if (!open) continue;
    const before = payments();
    const { refusal = 'done' } = await open.save();
    history.push(`${open.what}: ${refusal}`);
    const faults = [
      ...unbalanced(books),
      ...wrongMoney(before, refusal === 'done' ? open : { ...open, withdrawn: [] }),
      ...lostForNothing(),
      ...overReturned(),
      ...givenTwice(),
      ...wrongRecords(books),
    ];
    expect(faults, history.slice(-20).join('\n')).toEqual([]);
  }
  expect(history.filter((deed) => deed.endsWith(': done')).length).toBeGreaterThan(history.length / 2);
});
