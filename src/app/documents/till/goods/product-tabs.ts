import { fold } from '../../../../../books/core/tables/choices.ts';
import type { Product, ProductCategory } from '../../../../../books/records/record-types.ts';

/** Products that stand together, in one tab. */
export interface ProductTab {
  /** The category's key; empty for products without one. */
  key: string;
  /** Empty for products without a category. */
  name: string;
  products: readonly Product[];
}

/** What a product is found by. */
const textOf = ({ productName, productCode, unit, rate, purchaseRate }: Product) =>
  fold([productName, productCode, unit, rate, purchaseRate].join('\n'));

/** The products that are sold, by their categories; those without one, or whose category is gone, come last. */
export function tabsOf(products: readonly Product[], categories: readonly ProductCategory[]): ProductTab[] {
  const known = new Set(categories.map((category) => category.uniqueKeyProductCategory));
  const sold = products.filter((product) => !product.enable);
  const byCategory = Map.groupBy(sold, ({ uniqueFKCategory: key }) => (known.has(key) ? key : ''));
  const tabs = [
    ...categories.map((row) => ({ key: row.uniqueKeyProductCategory, name: row.productCategoryName })),
    { key: '', name: '' },
  ];
  return tabs.flatMap((tab) => {
    const inside = byCategory.get(tab.key);
    return inside ? [{ ...tab, products: inside }] : [];
  });
}

/** Finds products by every word that is typed; tabs without any are left out. */
export function tabFinder(tabs: readonly ProductTab[]): (term: string) => readonly ProductTab[] {
  const texts = new Map(tabs.flatMap(({ products }) => products.map((product) => [product, textOf(product)])));
  return (term) => {
    const words = fold(term.trim()).split(/\s+/).filter(Boolean);
    if (!words.length) return tabs;
    const isFound = (product: Product) => words.every((word) => texts.get(product)!.includes(word));
    return tabs
      .map((tab) => ({ ...tab, products: tab.products.filter(isFound) }))
      .filter(({ products }) => products.length);
  };
}

const productsOf = (tabs: readonly ProductTab[]) => tabs.flatMap(({ products }) => products);

/** The product with exactly that code. */
export function coded(found: readonly ProductTab[], term: string): Product | undefined {
  const typed = fold(term.trim());
  return productsOf(found).find(({ productCode }) => fold(productCode ?? '') === typed);
}

/**
 * The product that Enter takes: the one with exactly this code or name, in any tab; otherwise the first one whose name has
 * all the words, in the open tab if possible. Part of a code is no code.
 */
export function meant(found: readonly ProductTab[], shown: readonly Product[], term: string): Product | undefined {
  const words = fold(term.trim()).split(/\s+/);
  const all = productsOf(found);
  const isNamed = ({ productName }: Product) => words.every((word) => fold(productName).includes(word));
  const isExact = ({ productName }: Product) => fold(productName.trim()) === fold(term.trim());
  return coded(found, term) ?? all.find(isExact) ?? shown.find(isNamed) ?? all.find(isNamed);
}
