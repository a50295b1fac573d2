import { run } from './packages.js';

run('scripts/start.ts');
