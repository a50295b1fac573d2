import { run } from './packages.js';

run('scripts/test.ts');
