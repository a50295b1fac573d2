import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

export const isOnPath = (program: string): boolean =>
  (process.env['PATH'] ?? '').split(delimiter).some((folder) => !!folder && existsSync(join(folder, program)));

/** How a system tells its printers, one in a line. */
const [command, ...words] =
  process.platform === 'win32'
    ? ['powershell.exe', '-NoProfile', '-Command', 'Get-Printer | Select-Object -ExpandProperty Name']
    : ['lpstat', '-e'];

/** A printer that keeps what it is sent until somebody starts it again; without a name, the usual one. Else nothing. */
export async function pausedPrinter(name: string): Promise<string | undefined> {
  const env = { ...process.env, LC_ALL: 'C' };
  const { stdout } = await run('lpstat', ['-d', '-p'], { timeout: 10_000, env });
  const printer = name || /^system default destination: (\S+)/m.exec(stdout)?.[1];
  const isPaused = stdout.split('\n').some((line) => line.startsWith(`printer ${printer} disabled`));
  return isPaused ? printer : undefined;
}

/** The printers of this system; null when it does not tell them. */
export async function printerNames(): Promise<string[] | null> {
  try {
    const { stdout } = await run(command, words, { timeout: 10_000, windowsHide: true });
    return stdout.split(/\r?\n/).filter((name) => name.trim());
  } catch (error) {
    // Without a printer the command fails, too.
    return (error as NodeJS.ErrnoException).code === 'ENOENT' || process.platform === 'win32' ? null : [];
  }
}
