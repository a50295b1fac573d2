import { effect, linkedSignal, untracked, type WritableSignal } from '@angular/core';
import { dayOf, stampOf, type Day } from '../../../../books/core/days/days.ts';
import type { Office } from '../../../../books/records/office.ts';
import { thisDay } from '../../core/today.ts';

/** Nothing can be dated before the books begin. */
export const earliestDay = ({ settings }: Office): Day => dayOf(settings.bookKeepingStartDate);

export const isBeforeBooks = (date: number, office: Office): boolean => dayOf(date) < earliestDay(office);

/** Today, unless the books begin later. */
export const firstDate = (office: Office): number => Math.max(stampOf(thisDay()), stampOf(earliestDay(office)));

/** The date of something new: today's, until the user says another. That one stays, also when its day has come and gone. */
export function newDate(office: () => Office): WritableSignal<number> {
  let isChosen = false;
  return linkedSignal<number, number>({
    source: () => firstDate(office()),
    computation(first, last) {
      isChosen ||= !!last && last.value !== last.source;
      return isChosen ? last!.value : first;
    },
  });
}

/**
 * Forms of a new record that stand open overnight: `turn` gives what is dated `from` the date `to`, and a form as it is
 * where the user has said another. The first is the one that is written in.
 */
export function followDay<Form>(
  forms: readonly WritableSignal<Form>[],
  office: () => Office,
  turn: (form: Form, from: number, to: number) => Form,
): void {
  let before = untracked(() => firstDate(office()));
  let isChosen = false;
  effect(() => {
    const now = firstDate(office());
    if (now === before || isChosen) return;
    const from = before;
    before = now;
    untracked(() => {
      const written = forms[0]();
      // Where nothing was entered yet, the form is still the one that it began as.
      const turned = new Map<Form, Form>();
      for (const form of forms) {
        if (!turned.has(form())) turned.set(form(), turn(form(), from, now));
        form.set(turned.get(form())!);
      }
      isChosen = turned.get(written) === written;
    });
  });
}

/** The same for forms that call it `date`. What is paid with it is paid then, too. */
export function redated<Form extends { date: number; paidNow?: readonly { date: number }[] }>(
  form: Form,
  from: number,
  to: number,
): Form {
  if (form.date !== from) return form;
  const paidNow = form.paidNow?.map((payment) => redated(payment, from, to));
  return { ...form, date: to, ...(paidNow && { paidNow }) };
}

/** Why nothing can have happened on a day, as the key of a text: nobody knows what will be there tomorrow. */
export function pastDayRefusal(day: Day, office: Office): string | null {
  if (day < earliestDay(office)) return 'DATE_BEFORE_BOOKS';
  return day > dayOf(firstDate(office)) ? 'DAY_NOT_YET_COME' : null;
}
