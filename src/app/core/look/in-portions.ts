import { computed, effect, linkedSignal, type Signal } from '@angular/core';

/** So many rows are drawn at once. */
const portion = 30;

/** Hundreds of rows appear one portion after the other, and the window answers between; `of` says when others begin. */
export function inPortions<Row>(rows: () => readonly Row[], of: () => unknown = () => null): Signal<readonly Row[]> {
  const drawn = linkedSignal({ source: of, computation: () => portion });
  effect((onCleanup) => {
    if (drawn() === Infinity || !rows().length) return;
    // Once all of them are there, whatever is added is drawn with the rest.
    const next = drawn() < rows().length ? drawn() + portion : Infinity;
    const timer = setTimeout(() => drawn.set(next));
    onCleanup(() => clearTimeout(timer));
  });
  return computed(() => (drawn() < rows().length ? rows().slice(0, drawn()) : rows()));
}
