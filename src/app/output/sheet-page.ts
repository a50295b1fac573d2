import { markup } from './markup.ts';
import type { Sheet } from './sheet.ts';

/** Where a page of its own finds the looks of the window. */
export interface PageLooks {
  /** Addresses of the stylesheets. */
  styles: readonly string[];
  /** Lets the page's own style pass where the window allows no other. */
  nonce: string;
}

/** A sheet as a whole page, for the printer and the PDF. */
export const sheetPage = ({ name, look, colour, body }: Sheet, { styles, nonce }: PageLooks): string =>
  markup`<!doctype html>
<html>
  <head>
    <meta charset="utf-8">
    <title>${name}</title>
    ${styles.map((address) => markup`<link rel="stylesheet" href="${address}">`)}
    ${colour && markup`<style nonce="${nonce}">.paper { --theme: ${colour} }</style>`}
  </head>
  <body><main class="paper ${look}">${body}</main></body>
</html>`.html;
