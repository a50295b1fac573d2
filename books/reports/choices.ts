/** What several reports let people choose. */
import type { Box, Options } from '../core/tables/filter-controls.ts';

/**
 * The title key is the value in capitals, as `weekly` gives `WEEKLY`. The profit by period finds
 * its step code by the same value.
 */
export const groupedBy: Options = {
  field: 'groupBy',
  titleKey: 'GROUP_BY',
  options: ['monthly', 'weekly', 'daily'].map((value) => ({ value, titleKey: value.toUpperCase() })),
};

/** By what the rows are gathered. */
export const shownBy = (field: Options['field'], ways: Readonly<Record<string, string>>): Options => ({
  field,
  titleKey: 'SHOWN_BY',
  options: Object.entries(ways).map(([value, titleKey]) => ({ value, titleKey })),
});

/**
 * `satisfies` checks each box but keeps the exact keys, so asking for a misspelt one does not
 * compile.
 */
export const assetBoxes = {
  hasSoldAssets: { field: 'hasSoldAssets', titleKey: 'INCLUDE_SALE_OF_FIXED_ASSETS' },
  hasBoughtAssets: { field: 'hasBoughtAssets', titleKey: 'INCLUDE_PURCHASE_OF_FIXED_ASSETS' },
} satisfies Record<string, Box>;
