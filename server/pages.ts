import { readFileSync } from 'node:fs';
import type { FastifyReply } from 'fastify';

const escapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
const escape = (text: string): string => text.replace(/[&<>"']/g, (character) => escapes[character]);

const tokens = readFileSync(new URL('../src/styles/tokens.css', import.meta.url), 'utf8');
const look = `${tokens}
  body { font: var(--text-l)/1.5 var(--font); color: var(--ink); background: var(--paper); margin: 0; }
  main { max-width: 400px; margin: 18vh auto 0; padding: var(--s6); background: var(--sheet);
         border: 1px solid var(--line); border-radius: var(--round); box-shadow: var(--lift); }
  h1 { font-size: var(--title); margin: 0 0 var(--s2); }
  p { color: var(--ink-soft); margin: 0; }
  label { display: block; margin-top: var(--s4); font-size: var(--text); }
  input, button { font: inherit; box-sizing: border-box; width: 100%; height: var(--control);
                  padding: 0 var(--s3); border: 1px solid var(--line-strong); border-radius: var(--round); }
  button { margin-top: var(--s5); border: 0; color: var(--on-accent); background: var(--accent); cursor: pointer; }
  :focus-visible { outline: 0; box-shadow: var(--focus); }`;

/** A page that a mailed link opens in the browser. It holds a secret in its address, so nothing may leak it. */
const page = (reply: FastifyReply, title: string, text: string, form = '') =>
  reply
    .headers({
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy':
        "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
      // To this server alone, which takes a form only when it is told where it comes from.
      'Referrer-Policy': 'same-origin',
      'Cache-Control': 'no-store',
    })
    .send(
      `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">` +
        `<title>${escape(title)} - Quirewell</title><style>${look}</style>` +
        `<main><h1>${escape(title)}</h1><p>${escape(text)}</p>${form}</main></html>`,
    );

export const messagePage = (reply: FastifyReply, title: string, text: string) => page(reply, title, text);

export const passwordPage = (reply: FastifyReply, ticket: string, text: string) =>
  page(
    reply,
    'Choose a new password',
    text,
    `<form method="post">
      <input type="hidden" name="ticket" value="${escape(ticket)}">
      <label>New password<input type="password" name="password" minlength="4" autocomplete="new-password" required autofocus></label>
      <label>Once more<input type="password" name="repeated" minlength="4" autocomplete="new-password" required></label>
      <button>Save the password</button>
    </form>`,
  );
