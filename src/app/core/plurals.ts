/** The word for one and the word for several, after the name of their number: "{{count|invoice is|invoices are}}". */
const forms = /{{(\w+)\|([^|}]*)\|([^|}]*)}}/g;

const rules = new Map<string, Intl.PluralRules>();

/** Making them takes longer than all else that is done for a text. */
function rulesOf(language: string): Intl.PluralRules {
  const known = rules.get(language) ?? new Intl.PluralRules(language);
  rules.set(language, known);
  return known;
}

/** A text with the words that its numbers ask for in its language. */
export const withPlurals = (text: string, numbers: Record<string, unknown> = {}, language: string): string =>
  text.replace(forms, (_, name: string, one: string, several: string) => {
    // It may be written out already, as "1,021".
    const count = Number(String(numbers[name]).replace(/\D/g, ''));
    return rulesOf(language).select(count) === 'one' ? one : several;
  });
