/** Markup that is safe to show: whatever was put into it as text has stayed text. */
export class Markup {
  readonly html: string;
  constructor(html: string) {
    this.html = html;
  }
}

type Part = Markup | string | number | null | undefined | false | readonly Part[];

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

function htmlOf(part: Part): string {
  if (part instanceof Markup) return part.html;
  if (Array.isArray(part)) return part.map(htmlOf).join('');
  if (part === null || part === undefined || part === false) return '';
  return String(part).replace(/[&<>"']/g, (letter) => entities[letter]);
}

/** A piece of a page: markup`<p>${name}</p>`. What is null, undefined or false leaves no trace. */
export const markup = (texts: TemplateStringsArray, ...parts: Part[]): Markup =>
  new Markup(String.raw({ raw: texts }, ...parts.map(htmlOf)));
