/*
 * Times how long each report takes to make and turn into JSON, in four runs for each of two
 * filters, and prints the milliseconds with the number of rows. The stock history is made ready
 * and timed first.
 */
import { Reader } from './books/store/reader.ts';
import { reports } from './books/reports/reports.ts';
import { listFilterObject } from './books/core/list-filter.ts';
const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
const all = listFilterObject();
const year = { ...all, duration: 3, minDate: '2025-01-01', maxDate: '2025-12-31' };
const reader = new Reader('/tmp/rp/bench/b.db');
let t = performance.now(); reader.stockHistory.getReady(); console.log('stock history', Math.round(performance.now() - t));
for (const [name, report] of Object.entries(reports)) for (const [which, filter] of Object.entries({ all, year })) {
  const times: number[] = []; let rows = 0;
  for (let i = 0; i < 4; i++) {
    // Stands before the clock is started, so that its own time stays out of the figures.
    reader.refresh([], []);
    t = performance.now();
    const answer = report.make(reader as never, { filter: { ...filter, singleMaxDate: '2026-12-31' }, wording } as never);
    const text = JSON.stringify(answer); rows = answer.rows.length;
    times.push(Math.round(performance.now() - t));
  }
  console.log(name, which, times.join(' '), 'rows', rows);
}
reader.close();
