import { spawnSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
/** Says which sources the built interface was made from; every other build clears it away. */
const stamp = join(root, 'dist/app/built-from.txt');

/** All that the interface is made from. Listed by hand, because whoever starts the program waits for it. */
function sources(): string[] {
  const inside = (folder: string) =>
    readdirSync(join(root, folder), { recursive: true }).map((file) => `${folder}/${String(file)}`);
  const files = [...inside('src'), ...inside('protocol'), ...inside('books')].filter((file) => /\.\w+$/.test(file));
  const settings = readdirSync(root).filter((file) => /^(angular|tsconfig.*|package-lock)\.json$/.test(file));
  return [...files.filter((file) => !file.endsWith('.test.ts')), 'scripts/assets.ts', ...settings].sort();
}

const told = (files: readonly string[], tell: (file: string) => unknown): string =>
  hash('sha256', files.map((file) => `${file} ${tell(join(root, file))}`).join());

/** Builds the interface unless it stands as the sources have it; answers whether it stands. */
export function buildWhenStale(): boolean {
  const files = sources();
  const times = told(files, (file) => statSync(file).mtimeMs);
  const [builtFrom, builtAt] = existsSync(stamp) ? readFileSync(stamp, 'utf8').split('\n') : [];
  if (times === builtAt) return true;
  try {
    accessSync(root, constants.W_OK);
  } catch {
    console.error(`${root} is not yours to write. Clone Quirewell anew into a folder of your own.`);
    return false;
  }
  // A checkout gives old files new times: then their contents tell.
  const contents = told(files, (file) => hash('sha256', readFileSync(file)));
  if (contents !== builtFrom) {
    console.log('Building the interface ...');
    const { status } = spawnSync('node scripts/assets.ts && ng build', { cwd: root, stdio: 'inherit', shell: true });
    if (status !== 0) return false;
  }
  writeFileSync(stamp, `${contents}\n${times}`);
  return true;
}

if (import.meta.main && !buildWhenStale()) process.exitCode = 1;
