import type { FastifyReply } from 'fastify';
import { moneyText } from '../../books/core/money/money-text.ts';
import { type StoreFormField, usualField } from '../../books/core/settings/online-store.ts';
import { markup, type Markup } from '../../src/app/output/markup.ts';
import { sendPage } from '../pages.ts';
import { newSecret } from '../secrets.ts';
import { answerField, answerTo, longestAnswer, mostOfOne, quantityField, type Problems, type Sent } from './orders.ts';
import type { Offer, Shopfront, Store } from './shopfront.ts';
import { wordsIn, type Words } from '../words.ts';

const style = `
  main.store { box-sizing: border-box; width: auto; max-width: 1152px; margin: 0 auto; padding: var(--s5) var(--s4) var(--s6);
               background: none; border: 0; box-shadow: none; }
  header { display: flex; align-items: center; gap: var(--s4); margin-bottom: var(--s2); }
  header h1 { margin: 0; overflow-wrap: anywhere; }
  header img { max-width: 160px; max-height: 64px; border-radius: var(--round); }
  form { display: grid; gap: var(--s5); margin-top: var(--s5); align-items: start; }
  @media (min-width: 900px) {
    form { grid-template-columns: 1fr 340px; }
    .order { position: sticky; top: var(--s4); max-height: calc(100vh - 2 * var(--s4)); overflow-y: auto; }
  }
  ul { display: grid; grid-template-columns: repeat(auto-fill, minmax(min(220px, 100%), 1fr)); gap: var(--s4);
       margin: 0; padding: 0; list-style: none; }
  li, .order { box-sizing: border-box; min-width: 0; padding: var(--s4); background: var(--sheet);
               border: 1px solid var(--line); border-radius: 12px; box-shadow: var(--lift); }
  li { display: flex; flex-direction: column; }
  h2 { margin: 0; font-size: var(--text-l); line-height: 1.4; overflow-wrap: anywhere; }
  .pictures { display: flex; gap: var(--s2); margin: calc(-1 * var(--s4) + 1px) calc(-1 * var(--s4) + 1px) var(--s3);
              overflow-x: auto; scroll-snap-type: x mandatory; background: var(--well); border-radius: 11px 11px 0 0; }
  .pictures img { flex: none; width: 100%; height: 180px; object-fit: contain; scroll-snap-align: center; }
  .pictures img:not(:only-child) { width: 88%; }
  /* Beside others with pictures a product would have a hole. */
  .none { display: none; place-items: center; height: 180px; color: var(--line-strong); font-size: 64px; }
  @media (min-width: 600px) { ul:has(img) .none { display: grid; } }
  .price { color: var(--ink); font-weight: 600; font-variant-numeric: tabular-nums; }
  .about { margin-top: var(--s1); font-size: var(--text); white-space: pre-line; overflow-wrap: anywhere; }
  li label { margin-top: auto; padding-top: var(--s3); }
  .amount { display: flex; align-items: center; gap: var(--s2); }
  .amount input { flex: none; width: 96px; }
  textarea { font: inherit; box-sizing: border-box; display: block; width: 100%; min-height: 88px; resize: vertical;
             padding: var(--s2) var(--s3); border: 1px solid var(--line-strong); border-radius: var(--round); }
  input, textarea, button { min-height: 44px; }
  small { color: var(--ink-faint); font-size: var(--text-s); }
  [aria-invalid] { border-color: var(--bad); }
  .problem { display: block; margin-top: var(--s1); color: var(--bad); font-size: var(--text); }
  .all { margin-top: var(--s4); padding: var(--s3); background: var(--bad-wash); border-radius: var(--round); }
  p + p { margin-top: var(--s3); }
  strong { color: var(--ink); font-size: var(--figure); line-height: 1.2; overflow-wrap: anywhere; }
  a { color: var(--accent); }
  nav { display: flex; flex-wrap: wrap; align-items: center; gap: var(--s2); margin-top: var(--s5); }
  nav button { width: auto; min-width: 44px; margin: 0; color: var(--accent); background: var(--sheet);
               border: 1px solid var(--line-strong); }
  nav [aria-current] { color: var(--on-accent); background: var(--accent); }`;

/** What marks a field that has to be put right; the first of them is where the visitor goes on. */
function marksOf(name: string, problems: Problems, words: Words) {
  const problem = problems[name];
  const isFirst = Object.keys(problems).find((field) => field) === name;
  return {
    marks: problem && markup`aria-invalid="true" ${isFirst && 'autofocus'}`,
    problem: problem && markup`<span class="problem">${words(problem)}</span>`,
  };
}

function quantityOf(offer: Offer, { store }: Shopfront, sent: Sent, problems: Problems, words: Words): Markup {
  const name = quantityField(offer);
  const { marks, problem } = marksOf(name, problems, words);
  return markup`<span class="amount"><input type="number" inputmode="decimal" name="${name}" value="${sent[name]}" min="0"
    max="${mostOfOne}" step="${10 ** -Number(store.settings.quantityRoundOff)}" ${marks}> ${offer.unit}</span>${problem}`;
}

function offerCard(offer: Offer, shopfront: Shopfront, sent: Sent, problems: Problems, words: Words): Markup {
  const { store, form } = shopfront;
  const { settings } = store;
  const price = moneyText(offer.rate, settings, true, Number(settings.rateRoundOff));
  const pictures = offer.pictures.map(
    (picture) => markup`<img src="${store.name}/${picture}" alt="${offer.productName}" loading="lazy">`,
  );
  return markup`<li>
    ${pictures.length > 0 && markup`<div class="pictures">${pictures}</div>`}
    ${!pictures.length && markup`<div class="pictures none" aria-hidden="true">${[...offer.productName][0]}</div>`}
    <h2>${offer.productName}</h2>
    ${!form.hidePrice && markup`<p class="price">${price}${offer.unit && markup` <small>/ ${offer.unit}</small>`}</p>`}
    ${offer.description && markup`<p class="about">${offer.description}</p>`}
    <label>${words('QUANTITY')} ${quantityOf(offer, shopfront, sent, problems, words)}</label>
  </li>`;
}

/** Nearly all cards look the same to every visitor. */
const plainCards = new WeakMap<Offer, Markup>();

function cardOf(offer: Offer, shopfront: Shopfront, sent: Sent, problems: Problems, words: Words): Markup {
  const name = quantityField(offer);
  if (sent[name] || problems[name]) return offerCard(offer, shopfront, sent, problems, words);
  const card = plainCards.get(offer) ?? offerCard(offer, shopfront, {}, {}, words);
  plainCards.set(offer, card);
  return card;
}

/** In bytes, about: what a visitor waits for, and what is kept in memory for everybody who takes their time. */
const longestPage = 500_000;
/** In bytes, about: what a card has around its texts. */
const frameSize = 250;
const paged = new WeakMap<readonly Offer[], Offer[][]>();

function pagesOf({ offers }: Shopfront): Offer[][] {
  const known = paged.get(offers);
  if (known) return known;
  const pages: Offer[][] = [[]];
  let size = 0;
  for (const offer of offers) {
    size += offer.size + frameSize;
    if (size > longestPage && pages.at(-1)!.length) {
      pages.push([]);
      size = offer.size + frameSize;
    }
    pages.at(-1)!.push(offer);
  }
  paged.set(offers, pages);
  return pages;
}

function question(field: StoreFormField, sent: Sent, problems: Problems, words: Words): Markup {
  const usual = usualField(field);
  const name = answerField(field);
  const { marks, problem } = marksOf(name, problems, words);
  const answer = answerTo(field, sent);
  const attributes = markup`name="${name}" maxlength="${longestAnswer(field)}" placeholder="${field.placeholder}"
    autocomplete="${usual?.fill ?? 'off'}" ${field.required && 'required'} ${marks}`;
  return markup`<label>${usual ? words(usual.key) : field.label}
    ${!field.required && markup`<small>(${words('STORE_OPTIONAL')})</small>`}
    ${field.type ? markup`<textarea ${attributes}>${answer}</textarea>` : markup`<input ${attributes} value="${answer}">`}
    ${problem}</label>`;
}

/** They send the form along, so that the order goes on from page to page. Enter in a field still sends the order. */
const pageButtons = (count: number, shown: number, words: Words): Markup =>
  markup`<input type="hidden" name="shown" value="${shown}"><button hidden></button>
    <nav aria-label="${words('STORE_MORE_PRODUCTS')}">${words('STORE_MORE_PRODUCTS')}
      ${Array.from({ length: count }, (_, place) => {
        const current = place + 1 === shown && markup`aria-current="page"`;
        return markup`<button name="page" value="${place + 1}" formnovalidate ${current}>${place + 1}</button>`;
      })}
    </nav>`;

/** The products of an open store, and the form with which visitors order them. What they have typed stays. */
export function shopfrontPage(reply: FastifyReply, shopfront: Shopfront, sent: Sent = {}, problems: Problems = {}) {
  const { store, logo, offers, form } = shopfront;
  const words = wordsIn(store.language);
  const pages = pagesOf(shopfront);
  const place = Math.min(Math.max(Math.trunc(Number(sent['page'] ?? sent['shown'])) || 1, 1), pages.length);
  const here = new Set(pages[place - 1]);
  const elsewhere = (Object.keys(sent).length ? offers : [])
    .filter((offer) => !here.has(offer) && Number(sent[quantityField(offer)] || 0) !== 0)
    .map((offer) => {
      const quantity = quantityOf(offer, shopfront, sent, problems, words);
      return markup`<label>${offer.productName} ${quantity}</label>`;
    });
  const wrong = Object.keys(problems).length > 0 && words(problems[''] ?? 'STORE_CHECK_ORDER');
  const main = markup`<main class="store">
    <header>${logo && markup`<img src="${store.name}/${logo}" alt="">`}<h1>${store.title}</h1></header>
    <p>${words(offers.length ? 'STORE_HOW_TO_ORDER' : 'STORE_IS_EMPTY')}</p>
    ${wrong && markup`<p class="problem all" role="alert">${wrong}</p>`}
    ${
      offers.length > 0 &&
      markup`<form method="post" action="${store.name}?send">
        <input type="hidden" name="once" value="${sent['once'] ?? newSecret()}">
        <div>
          <ul>${[...here].map((offer) => cardOf(offer, shopfront, sent, problems, words))}</ul>
          ${pages.length > 1 && pageButtons(pages.length, place, words)}
        </div>
        <section class="order">
          <h2>${words('STORE_YOUR_ORDER')}</h2>
          ${elsewhere}
          ${[...form.defaultFormFields, ...form.customFormFields].map((field) => question(field, sent, problems, words))}
          <button>${words('STORE_SEND_ORDER')}</button>
        </section>
      </form>`
    }
  </main>`;
  return sendPage(reply, { title: store.title, main, style, language: store.language, isKept: true });
}

export function thanksPage(reply: FastifyReply, { name, title, language }: Store, number: string) {
  const words = wordsIn(language);
  const main = markup`<main><p>${title}</p><h1>${words('STORE_THANKS')}</h1>
    <p>${words('STORE_THANKS_TXT')}</p><p><strong>${number}</strong></p><p><a href="${name}">${words('STORE_ORDER_MORE')}</a></p></main>`;
  return sendPage(reply, { title, main, style, language });
}

export function closedPage(reply: FastifyReply, { title, language }: Store) {
  const words = wordsIn(language);
  const main = markup`<main><p>${title}</p><h1>${words('STORE_CLOSED')}</h1><p>${words('STORE_CLOSED_TXT')}</p></main>`;
  return sendPage(reply, { title, main, language });
}
