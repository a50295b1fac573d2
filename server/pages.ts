import { readFileSync } from 'node:fs';
import type { FastifyReply } from 'fastify';
import { markup, type Markup } from '../src/app/output/markup.ts';
import { languageFor, wordsIn, type Words } from './words.ts';

const tokens = readFileSync(new URL('../src/styles/tokens.css', import.meta.url), 'utf8');
const look = `${tokens}
  body { font: var(--text-l)/1.5 var(--font); color: var(--ink); background: var(--paper); margin: 0; }
  main { width: min(400px, 100% - 2 * (var(--s4) + var(--s6))); margin: 18vh auto 0; padding: var(--s6); background: var(--sheet);
         border: 1px solid var(--line); border-radius: var(--round); box-shadow: var(--lift); }
  h1 { font-size: var(--title); margin: 0 0 var(--s2); }
  p { color: var(--ink-soft); margin: 0; }
  label { display: block; margin-top: var(--s4); font-size: var(--text); }
  input, button { font: inherit; box-sizing: border-box; width: 100%; height: var(--control);
                  padding: 0 var(--s3); border: 1px solid var(--line-strong); border-radius: var(--round); }
  button { margin-top: var(--s5); border: 0; color: var(--on-accent); background: var(--accent); cursor: pointer; }
  :focus-visible { outline: 0; box-shadow: var(--focus); }`;

/** A page for a browser that is none of the program's own windows. Its address may hold a secret: nothing may leak it. */
export const sendPage = (
  reply: FastifyReply,
  {
    title,
    main,
    language = 'en',
    style = '',
    isKept,
  }: {
    title: string;
    main: Markup;
    language?: string;
    style?: string;
    /** Whoever comes back to it finds the same page, not one like it. */
    isKept?: boolean;
  },
) =>
  reply
    .headers({
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy':
        "default-src 'none'; style-src 'unsafe-inline'; img-src 'self'; form-action 'self'; frame-ancestors 'none'",
      // To this server alone, which takes a form only when it is told where it comes from.
      'Referrer-Policy': 'same-origin',
      'Cache-Control': isKept ? 'private, no-cache' : 'no-store',
    })
    .send(
      `<!doctype html><html lang="${language}"><meta charset="utf-8"><meta name="viewport" content="width=device-width">` +
        `${markup`<title>${title}</title>`.html}<style>${look}${style}</style>${main.html}</html>`,
    );

/** A page of a few words, in the reader's language. */
function page(reply: FastifyReply, titleKey: string, textKey: string, form?: (words: Words) => Markup) {
  const language = languageFor(reply.request);
  const words = wordsIn(language);
  const title = words(titleKey);
  const main = markup`<main><h1>${title}</h1><p>${words(textKey)}</p>${form?.(words)}</main>`;
  return sendPage(reply, { title: `${title} - Quirewell`, main, language });
}

export const messagePage = (reply: FastifyReply, titleKey: string, textKey: string) => page(reply, titleKey, textKey);

/** For a form that was sent from another name of this server: it is taken at its own. */
export const elsewherePage = (reply: FastifyReply, address: string) =>
  page(
    reply.code(403),
    'PAGE_HAS_ANOTHER_ADDRESS',
    'OPEN_PAGE_THERE',
    () => markup`<p><a href="${address}">${address}</a></p>`,
  );

export const passwordPage = (reply: FastifyReply, ticket: string, textKey = 'PASSWORD_NEEDS_FOUR') =>
  page(
    reply,
    'CHOOSE_A_NEW_PASSWORD',
    textKey,
    (words) => markup`<form method="post">
      <input type="hidden" name="ticket" value="${ticket}">
      <label>${words('THE_NEW_PASSWORD')}<input type="password" name="password" minlength="4" autocomplete="new-password" required autofocus></label>
      <label>${words('PASSWORD_ONCE_MORE')}<input type="password" name="repeated" minlength="4" autocomplete="new-password" required></label>
      <button>${words('SAVE_THE_PASSWORD')}</button>
    </form>`,
  );
