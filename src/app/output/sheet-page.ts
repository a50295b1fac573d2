import { Markup, markup } from './markup.ts';
import { paperColours } from './paper-colours.ts';
import type { Sheet } from './sheet.ts';

/** Where a page of its own finds the looks of the window. */
export interface PageLooks {
  /** Addresses of the stylesheets. */
  styles: readonly string[];
  /** Lets the page's own style pass where the window allows no other. */
  nonce: string;
}

/** A text for a stylesheet; only letters, digits and blanks stand in it as they are. */
const styleText = (text: string) =>
  new Markup(`"${text.replace(/[^\p{L}\p{N} ]/gu, (sign) => `\\${sign.codePointAt(0)!.toString(16)} `)}"`);

/** A sheet as a whole page, for the printer and the PDF. Every page after its first says what it belongs to. */
export const sheetPage = ({ name, look, isWide, colour, body }: Sheet, { styles, nonce }: PageLooks): string =>
  markup`<!doctype html>
<html>
  <head>
    <meta charset="utf-8">
    <title>${name}</title>
    ${styles.map((address) => markup`<link rel="stylesheet" href="${address}">`)}
    <style nonce="${nonce}">
      .paper { ${Object.entries(paperColours(colour)).map((named) => `${named.join(': ')}; `)}}
      @page paper { @bottom-left { content: ${styleText(name)} } }
      @page paper:first { @bottom-left { content: '' } }
      ${isWide && markup`@page paper { size: A4 landscape }`}
    </style>
  </head>
  <body><main class="paper ${look}">${body}</main></body>
</html>`.html;
