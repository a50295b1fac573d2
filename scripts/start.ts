import { buildWhenStale } from './build.ts';
import { ensureBrowser } from './ensure-browser.ts';

ensureBrowser(); // Without one the address is printed, for a browser elsewhere.
if (buildWhenStale()) await import('../desktop/main.ts');
else process.exitCode = 1;
