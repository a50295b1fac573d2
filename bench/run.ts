import { buildWhenStale } from '../scripts/build.ts';
import { ensureBrowser } from '../scripts/ensure-browser.ts';
import { measureBooks } from './books.ts';
import { measureScreens } from './screens.ts';

const browser = ensureBrowser();
if (!browser || !buildWhenStale()) process.exit(1);

const parts = { books: measureBooks, screens: measureScreens };
/** `npm run bench -- screens` measures one part alone. */
const wanted = process.argv[2] as keyof typeof parts | undefined;

let missed = 0;
for (const [part, measure] of Object.entries(parts)) {
  if (wanted && wanted !== part) continue;
  for (const { name, ratio, bound, detail } of await measure(browser)) {
    const kept = ratio <= bound;
    if (!kept) missed++;
    const figures = bound === Infinity ? '' : `${ratio.toFixed(4)} of at most ${bound}  ${kept ? 'ok' : 'MISSED'}  `;
    console.log(`${name.padEnd(48)} ${figures}(${detail})`);
  }
}
process.exit(missed ? 1 : 0);
