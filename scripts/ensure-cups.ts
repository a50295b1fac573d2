import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

const program = '/usr/sbin/cupsd';
const driver = '/usr/share/ppd/cups-pdf';

/** The printing system of Linux, if it is there with what prints to a file. */
export const findCups = (): string | null => (existsSync(program) && existsSync(driver) ? program : null);

/** For the tests of receipts, which come out of a real printing system. Debian's is installed when it is missing and we may. */
export function ensureCups(): void {
  if (!findCups() && process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    console.log('Installing CUPS ...');
    const install = 'apt-get install -y -qq cups printer-driver-cups-pdf';
    spawnSync(`apt-get update -qq && DEBIAN_FRONTEND=noninteractive ${install}`, { stdio: 'inherit', shell: true });
  }
  if (!findCups())
    console.error(
      'CUPS was not found: no receipt is really printed. Debian has it as "cups" and "printer-driver-cups-pdf".',
    );
}
