/*
 * Pins how typed text becomes a figure, a unit or a day, in tables of text and expected result.
 * Days are read under a faked clock, because what is typed without month or year is filled up from
 * today. Labels are also read back, so that what is shown can be typed again. The last table moves
 * the clock, so the one that counts on April 2026 has to run before it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { amountFromText, typedUnit } from './typed-amount.ts';
import { dayFromText, dayLabel, type TypedWhere } from '../../../../books/core/days/typed-day.ts';

// The mark decides only where a text has two readings: 1,250 is 1250 where decimals follow a point
// and 1.25 where they follow a comma. 0.345 and 1250.125 cannot be groups, so they keep their
// decimals under either mark.
test.each([
  ['12.5', '.', 12.5],
  ['12,5', '.', 12.5],
  ['1,250', '.', 1250],
  ['1,250', ',', 1.25],
  ['1.250', ',', 1250],
  ['0.345', ',', 0.345],
  ['$ 12,34,567.50', '.', 1234567.5],
  ['12.34.567,50', ',', 1234567.5],
  ['1 234 567,50 ', ',', 1234567.5],
  ['1,234,567', '.', 1234567],
  ['1’250.125', ',', 1250.125],
  ['.5', '.', 0.5],
  ['5.', '.', 5],
  ['−56.53', '.', -56.53],
  ['१२.५', '.', 12.5],
  [' ', '.', null],
  ['-', '.', undefined],
  ['12 pcs', '.', undefined],
  ['1-2', '.', undefined],
  ['12..5', '.', undefined],
  ['31.12.2027', ',', undefined],
] as const)('the amount "%s" where decimals follow "%s"', (text, mark, amount) => {
  expect(amountFromText(text, mark)).toBe(amount);
});

// Signs are taken off longest first, or P would leave 12.50 BW of 12.50 BWP, which is no figure.
// S/. loses its point with the sign, so 12.50 remains. A K goes only in front: 50k stays unread
// instead of becoming 50.
test.each([
  ['Rs. 500', ['Rs', 'INR'], 500, 'money'],
  ['rs 1,250.50 INR', ['Rs', 'INR'], 1250.5, 'money'],
  ['S/.12.50', ['S/'], 12.5, 'money'],
  ['-R$ 12.50', ['R$'], -12.5, 'money'],
  ['12 kr.', ['kr'], 12, 'money'],
  ['12 kr', ['Rs', 'INR'], undefined, null],
  ['12.50 BWP', ['P', 'BWP'], 12.5, 'money'],
  ['K 50', ['K', 'PGK'], 50, 'money'],
  ['50k', ['K', 'PGK'], undefined, null],
  ['-5', ['-'], -5, null],
  ['12 ', [], 12, null],
  ['10 %', ['%'], 10, 'percent'],
  ['10%', ['€', 'EUR'], undefined, 'percent'],
] as const)('the figure "%s" where %o may stand beside it', (text, signs, amount, unit) => {
  expect(amountFromText(text, '.', signs)).toBe(amount);
  expect(typedUnit(text, signs)).toBe(unit);
});

// Noon of 20 April 2026, as months count from 0 here; 18 alone thus becomes 2026-04-18.
beforeAll(() => void vi.useFakeTimers({ now: new Date(2026, 3, 20, 12) }));
afterAll(() => void vi.useRealTimers());

// The order of day and month is only a preference: 12/15/2026 is read with the month first though
// that was not asked for, since there is no month 15. 13/13 fits neither order.
test.each([
  ['18', false, '2026-04-18'],
  ['18/5', false, '2026-05-18'],
  ['5/18', true, '2026-05-18'],
  ['18.4.25', false, '2025-04-18'],
  ['180425', false, '2025-04-18'],
  ['2024-02-29', true, '2024-02-29'],
  ['3 may', true, '2026-05-03'],
  ['May 3, 2025', false, '2025-05-03'],
  ['15.12.2026', true, '2026-12-15'],
  ['12/15/2026', false, '2026-12-15'],
  ['29/2/2025', false, undefined],
  ['13/13/2026', true, undefined],
  ['13/13', true, undefined],
  ['15.12.206', false, undefined],
  ['15 dez', false, undefined],
  ['March 2026', false, undefined],
  ['soon', false, undefined],
  ['', false, null],
])('the day "%s", month first: %s', (text, monthFirst, day) => {
  expect(dayFromText(text, monthFirst)).toBe(day);
});

test.each([
  ['en', 'Nov 7, 2025'],
  ['es', '7 nov 2025'],
  ['pt', '7 nov 2025'],
  ['hi', '7 नव 2025'],
])('where figures begin with the month, "%s" still says %s', (language, text) => {
  expect(dayLabel('2025-11-07', true, language)).toBe(text);
});

test.each(['en', 'es', 'hi', 'pt'])('a day shown in "%s" is read back in every month', (language) => {
  for (let month = 1; month <= 12; month++) {
    const day = `2025-${String(month).padStart(2, '0')}-07`;
    for (const monthFirst of [true, false]) {
      expect(dayFromText(dayLabel(day, monthFirst, language), monthFirst, language)).toBe(day);
    }
  }
});

test.each(['en', 'es', 'hi', 'pt'])('a month is read when all of it is typed, in "%s"', (language) => {
  const format = new Intl.DateTimeFormat(language, { month: 'long' });
  // The full style adds the weekday, which the reader has to pass over.
  const copied = new Intl.DateTimeFormat(language, { dateStyle: 'full' });
  for (let month = 1; month <= 12; month++) {
    // Few people type the dot of "फ़रवरी".
    const name = format.format(new Date(2025, month - 1)).replace('\u093c', '');
    const day = `2025-${String(month).padStart(2, '0')}-07`;
    expect(dayFromText(`7 ${name} 2025`, false, language), name).toBe(day);
    const whole = copied.format(new Date(2025, month - 1, 7));
    expect(dayFromText(whole, false, language), whole).toBe(day);
  }
});

// 28.12 typed on 4 January 2027 means the December just gone, but the one to come when the day is
// due after an invoice of 2027-01-04. When no year fits, the answer is still a day, 2027-01-06,
// and not undefined.
test.each<[string, string, string, TypedWhere, string | undefined]>([
  ['December in January', '2027-01-04', '28.12', {}, '2026-12-28'],
  ['February in September', '2026-09-20', '3 feb', {}, '2026-02-03'],
  ['a few days ahead', '2026-12-20', '5.1', {}, '2027-01-05'],
  ['no leap year near', '2027-03-01', '29.2', {}, undefined],
  ['the date alone, of last month', '2027-01-04', '28', {}, '2026-12-28'],
  ['the date alone, a few days ahead', '2026-12-29', '2', {}, '2027-01-02'],
  ['the date alone, of what has happened', '2027-01-04', '28', { isPast: true }, '2026-12-28'],
  ['what last month has not', '2027-03-05', '31', {}, '2027-03-31'],
  ['what last month has not, of what has happened', '2027-03-05', '31', { isPast: true }, '2027-01-31'],
  ['what cannot have been yet', '2027-01-04', '6.1', { fits: (day) => day <= '2027-01-04' }, '2026-01-06'],
  ['what does not fit in any year', '2027-01-04', '6.1', { fits: () => false }, '2027-01-06'],
  ['due after an invoice of today', '2027-01-04', '28.12', { since: '2027-01-04' }, '2027-12-28'],
  ['due after an old invoice', '2027-01-04', '15.2', { since: '2025-12-20' }, '2026-02-15'],
  ['the end of a period that goes on', '2027-01-04', '31.3', { begun: '2026-04-01' }, '2027-03-31'],
  ['the end of a period that is over', '2027-01-04', '31.12', { begun: '2026-10-01' }, '2026-12-31'],
  ['due on a date alone', '2027-01-04', '10', { since: '2026-12-20' }, '2027-01-10'],
])('a day without its year: %s', (_, now, text, where, day) => {
  // Without a zone this is noon in local time, so the local date is that of the row wherever the
  // test runs.
  vi.setSystemTime(`${now}T12:00`);
  expect(dayFromText(text, false, 'en', where)).toBe(day);
});
