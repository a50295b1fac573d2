/**
 * The first step of every command: `node scripts/run.js server/main.ts`. It runs under whatever Node a machine has,
 * before anything is installed: plain JavaScript, nothing imported but Node's own. What comes after runs under the Node
 * that the project brings.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  accessSync,
  appendFileSync,
  closeSync,
  constants as modes,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import Module from 'node:module';
import { constants, uptime } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const windows = process.platform === 'win32';
const node = join(root, 'node_modules/node/bin', windows ? 'node.exe' : 'node');
/** What Node has made of the sources, so that no program has to read them anew when it starts. */
const compiled = join(root, 'node_modules/.cache/compiled');

/** Whether node_modules holds exactly the versions that the lock file names. */
function packagesInStep() {
  if (!existsSync(node)) return false;
  try {
    const packages = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages;
    const installed = packages('node_modules/.package-lock.json');
    return Object.entries(packages('package-lock.json')).every(
      ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
    );
  } catch {
    return false;
  }
}

/** Windows deletes no program that runs: npm would give up halfway through the packages. */
function isRunning(program) {
  try {
    closeSync(openSync(program, 'r+'));
  } catch (error) {
    return error.code === 'EBUSY';
  }
  return false;
}

/** Otherwise npm starts this file with the project's own Node, and cannot replace it. */
function leaveNodeToNpm() {
  for (const name of ['node', 'node.cmd', 'node.ps1']) {
    rmSync(join(root, 'node_modules/.bin', name), { force: true });
  }
}

/** Whose processes they are, one a line: who wanted the packages, and npm. */
const installing = join(root, '.data/installing');

function isAlive(pid) {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}

/**
 * Whoever was killed holds up nobody, though somebody else may have its number by now: this process does when a container
 * starts anew, and any other when the machine did.
 */
function isTaken() {
  const others = readText(installing).split('\n').map(Number);
  const lastStart = Date.now() - uptime() * 1000;
  const isOld = !(statSync(installing, { throwIfNoEntry: false })?.mtimeMs > lastStart);
  return !isOld && others.some((pid) => pid && pid !== process.pid && isAlive(pid));
}

/** Two that install at once break each other's work: who comes second waits. */
async function takeTurn() {
  mkdirSync(dirname(installing), { recursive: true });
  for (let isTold = false; ; isTold = true) {
    try {
      return writeFileSync(installing, `${process.pid}\n`, { flag: 'wx' });
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
    }
    if (!isTold) console.log('Another start is installing the packages. Waiting for it ...');
    await wait(500);
    if (!isTaken()) rmSync(installing, { force: true });
  }
}

function readText(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

/** Settles when npm has ended, which takes a moment after Ctrl+C, too: nothing goes on behind the prompt. */
async function runNpm(words) {
  const npm = spawn('npm', words, { cwd: root, stdio: 'inherit', shell: windows });
  if (npm.pid) appendFileSync(installing, `${npm.pid}\n`);
  let isStopped = false;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => {
      isStopped = true;
      // The terminal has told it of Ctrl+C already.
      if (signal !== 'SIGINT') npm.kill(signal);
    });
  }
  const [code] = await once(npm, 'close');
  if (isStopped) process.exit(130);
  return code === 0;
}

function leave(message) {
  console.error(message);
  process.exit(1);
}

async function installPackages() {
  if (windows && isRunning(node)) {
    leaveNodeToNpm(); // It may be this very process, after somebody has installed packages by hand.
    leave('Quirewell is still open, and has to be closed for an update. Close it, then try again.');
  }
  try {
    accessSync(root, modes.W_OK);
    await takeTurn();
  } catch (error) {
    if (!['EACCES', 'EPERM', 'EROFS'].includes(error.code)) throw error;
    leave(`${root} is not yours to write. Clone Quirewell anew into a folder of your own.`);
  }
  const end = () => rmSync(installing, { force: true });
  process.on('exit', end);
  if (!packagesInStep()) {
    console.log('Installing packages ...');
    const isDone = await runNpm(['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error']);
    if (!isDone) leave('The packages could not be installed; npm says why above.');
    // Node itself comes by such a script. Whoever has forbidden them has a reason.
    if (!existsSync(node)) {
      leave(
        'npm is set to run no install scripts (ignore-scripts), and without them Node is missing.\n' +
          'To install the packages of this folder in spite of it: npm ci --include=dev --ignore-scripts=false',
      );
    }
    if (windows) leaveNodeToNpm();
  }
  end();
  process.off('exit', end);
}

/** npm starts this process through a shell, which dies of a signal without passing it on. */
function whenOrphaned(end) {
  const { ppid } = process;
  const orphaned = () => process.env.npm_lifecycle_event && process.ppid !== ppid;
  setInterval(() => orphaned() && end(), 500).unref();
}

/** Npm mostly finds the project's own Node: then the program needs no other process than this one. */
function runHere(program, words) {
  Module.enableCompileCache(compiled);
  whenOrphaned(() => process.kill(process.pid, 'SIGTERM'));
  process.argv = [node, program, ...words];
  Module.runMain();
}

/** Runs it under the project's Node, and ends as it ends. */
function runBeside(program, words) {
  const child = spawn(node, [program, ...words], { stdio: 'inherit' });
  // A terminal sends Ctrl+C to both; this process only waits for the other's tidy end. On Windows both also hear that it
  // closes, and a signal from here would cut that end short.
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => child.kill('SIGTERM'));
  process.on('SIGHUP', () => windows || child.kill('SIGTERM'));
  whenOrphaned(() => child.kill('SIGTERM'));
  child.on('exit', (code, signal) => process.exit(code ?? 128 + constants.signals[signal]));
}

const [program, ...words] = process.argv.slice(2);
const isReady = packagesInStep();
if (!isReady) await installPackages();
process.env.PATH = [dirname(node), join(root, 'node_modules/.bin'), process.env.PATH].join(delimiter);
process.env.NODE_COMPILE_CACHE = compiled;
const run = isReady && process.execPath === realpathSync(node) ? runHere : runBeside;
run(join(root, program), words);
