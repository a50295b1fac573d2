import { chmodSync, globSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

/** The system's printing commands, for all programs that are started from now on: a printer that keeps what it prints. */
export class ReceiptPrinter {
  readonly folder = mkdtempSync(join(tmpdir(), 'quirewell-printer-'));

  constructor() {
    // A whole file at once, under the next number.
    const number = `$(ls '${this.folder}' | grep -c 'pdf$')`;
    this.command(
      'lp',
      `n=${number}; cp "$2" "${this.folder}/$n.part" && mv "${this.folder}/$n.part" "${this.folder}/$n.pdf"`,
    );
    this.command('lpstat', 'echo Counter');
    process.env['PATH'] = this.folder + delimiter + process.env['PATH'];
  }

  /** What has come out of it so far. */
  printed = (): string[] => globSync('*.pdf', { cwd: this.folder }).sort((a, b) => parseInt(a) - parseInt(b));

  /** Width and length of each page in millimetres. */
  sizes = (file: string): number[][] =>
    [...readFileSync(join(this.folder, file), 'latin1').matchAll(/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g)].map(
      ([, ...size]) => size.map((points) => Math.round((Number(points) / 72) * 25.4)),
    );

  private command(name: string, script: string): void {
    writeFileSync(join(this.folder, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(this.folder, name), 0o755);
  }
}
