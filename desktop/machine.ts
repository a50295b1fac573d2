import { execFile } from 'node:child_process';
import { hash } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);
/** In milliseconds; usually they answer in some thirty. */
const patience = 2000;

const said = async (program: string, words: string[], sign: RegExp): Promise<string> =>
  sign.exec((await run(program, words, { timeout: patience, windowsHide: true })).stdout)?.[1] ?? '';

/** Where each system keeps the name that it has given itself, or its machine, for good. */
const names: Partial<Record<NodeJS.Platform, () => string | Promise<string>>> = {
  linux() {
    const file = '/etc/machine-id';
    // One that is laid over the folder is made anew with each start, or is lent by another system.
    if (statSync(file).dev !== statSync('/etc').dev) return '';
    return /^[\da-f]{32}$/m.exec(readFileSync(file, 'utf8'))?.[0] ?? '';
  },
  win32: () =>
    said(
      join(process.env['SystemRoot'] ?? 'C:\\Windows', 'System32\\reg.exe'),
      ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid', '/reg:64'],
      /REG_SZ\s+(\S+)/,
    ),
  darwin: () => said('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], /"IOPlatformUUID" = "(.+?)"/),
};

/**
 * A mark by which files know the machine that they lie on: it outlasts updates, other names and other network cards.
 * Empty where there is none, or where it cannot be told.
 */
export async function machineMark(): Promise<string> {
  try {
    const name = await names[process.platform]?.();
    // The name itself is nobody else's to know.
    return name ? hash('sha256', `Quirewell ${name}`) : '';
  } catch {
    return '';
  }
}
