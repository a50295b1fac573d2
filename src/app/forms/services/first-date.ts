import { effect, linkedSignal, untracked, type WritableSignal } from '@angular/core';
import { dayOf, stampOf, type Day } from '../../../../books/core/days/days.ts';
import type { Office } from '../../../../books/records/office.ts';
import { thisDay } from '../../core/today.ts';

/** Nothing can be dated before the books begin. */
export const earliestDay = ({ settings }: Office): Day => dayOf(settings.bookKeepingStartDate);

export const isBeforeBooks = (date: number, office: Office): boolean => dayOf(date) < earliestDay(office);

/** Today, unless the books begin later. */
export const firstDate = (office: Office): number => Math.max(stampOf(thisDay()), stampOf(earliestDay(office)));

/** The date of something new: today's, until the user says another. */
export const newDate = (office: () => Office): WritableSignal<number> =>
  linkedSignal<number, number>({
    source: () => firstDate(office()),
    computation: (first, last) => (last && last.value !== last.source ? last.value : first),
  });

/** Forms of a new record that stand open overnight: `turn` gives what is dated `from` the date `to`. */
export function followDay<Form>(
  forms: readonly WritableSignal<Form>[],
  office: () => Office,
  turn: (form: Form, from: number, to: number) => Form,
): void {
  let before = untracked(() => firstDate(office()));
  effect(() => {
    const now = firstDate(office());
    if (now === before) return;
    const from = before;
    before = now;
    untracked(() => {
      // Where nothing was entered yet, the form is still the one that it began as.
      const turned = new Map<Form, Form>();
      for (const form of forms) {
        if (!turned.has(form())) turned.set(form(), turn(form(), from, now));
        form.set(turned.get(form())!);
      }
    });
  });
}

/** The same for forms that call it `date`. */
export const redated = <Form extends { date: number }>(form: Form, from: number, to: number): Form =>
  form.date === from ? { ...form, date: to } : form;

/** Why nothing can have happened on a day, as the key of a text: nobody knows what will be there tomorrow. */
export function pastDayRefusal(day: Day, office: Office): string | null {
  if (day < earliestDay(office)) return 'DATE_BEFORE_BOOKS';
  return day > dayOf(firstDate(office)) ? 'DAY_NOT_YET_COME' : null;
}
