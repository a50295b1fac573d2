import { spawnSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { existsSync, globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
/** Says which sources the built interface was made from; every other build clears it away. */
const stamp = join(root, 'dist/app/built-from.txt');

const read = [
  '{src,protocol,books}/**/*.*',
  'scripts/assets.ts',
  'angular.json',
  'tsconfig*.json',
  'package-lock.json',
];

/** Contents and not times: a checkout gives old files new times. */
function sources(): string {
  const files = globSync(read, { cwd: root, exclude: ['**/*.test.ts'] }).sort();
  return hash('sha256', files.map((file) => `${file} ${hash('sha256', readFileSync(join(root, file)))}`).join());
}

/** Builds the interface unless it stands as the sources have it; answers whether it stands. */
export function buildWhenStale(): boolean {
  const from = sources();
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === from) return true;
  console.log('Building the interface ...');
  const { status } = spawnSync('node scripts/assets.ts && ng build', { cwd: root, stdio: 'inherit', shell: true });
  if (status === 0) writeFileSync(stamp, from);
  return status === 0;
}

if (import.meta.main && !buildWhenStale()) process.exitCode = 1;
