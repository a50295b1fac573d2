import { spawn } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { ensureBrowser } from './ensure-browser.ts';
import { ensureCups } from './ensure-cups.ts';
import { ensurePostgres } from './ensure-postgres.ts';

const root = join(import.meta.dirname, '..');
const unitReport = 'dist/reports/unit.json';
const journeyReport = 'dist/reports/journeys.json';

interface Count {
  passed: number;
  failed: number;
}

/** Runs a command and shows what it said if it fails, which counts as one failure when it counts none itself. */
async function check(name: string, command: string, count = (): Count => ({ passed: 0, failed: 0 })): Promise<Count> {
  const start = performance.now();
  const child = spawn(command, { cwd: root, shell: true, env: { ...process.env, NO_COLOR: '1' } });
  let said = '';
  for (const stream of [child.stdout, child.stderr]) stream.setEncoding('utf8').on('data', (text) => (said += text));
  const code = await new Promise((resolve) => child.once('close', resolve));
  const { passed, failed } = count();
  if (code !== 0) console.log(`\n${said.trim()}\n`);
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`${code === 0 ? 'ok    ' : 'FAILED'}  ${name} (${seconds} s)`);
  return { passed, failed: code === 0 ? failed : Math.max(failed, 1) };
}

function report(file: string) {
  return existsSync(join(root, file)) ? JSON.parse(readFileSync(join(root, file), 'utf8')) : null;
}

function unitTests(): Count {
  const tests = report(unitReport);
  return { passed: tests?.numPassedTests ?? 0, failed: tests?.numFailedTests ?? 0 };
}

function journeys(): Count {
  const { expected = 0, unexpected = 0, flaky = 0 } = report(journeyReport)?.stats ?? {};
  if (flaky) console.log(`${flaky} passed only at the second try: see ${journeyReport}`);
  return { passed: expected + flaky, failed: unexpected };
}

for (const file of [unitReport, journeyReport]) rmSync(join(root, file), { force: true });
ensureBrowser();
ensurePostgres();
ensureCups();

const build = check('build', 'node scripts/build.ts');
const counts = await Promise.all([
  build,
  check('formatting', 'prettier --check --log-level warn --cache .'),
  check('types', 'tsc -p .'),
  check('lint', 'eslint .'),
  check('texts in four languages', 'node scripts/assets.ts --check'),
  check(
    'unit tests',
    `vitest run --testTimeout=120000 --reporter=default --reporter=json --outputFile.json=${unitReport}`,
    unitTests,
  ),
]);
if (!(await build).failed) counts.push(await check('journeys', 'playwright test', journeys));

const sum = (part: keyof Count) => counts.reduce((total, count) => total + count[part], 0);
console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`);
process.exitCode = sum('failed') ? 1 : 0;
