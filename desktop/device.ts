import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { hostname, release, type } from 'node:os';
import { join } from 'node:path';
import type { DeviceFacts, ShellMessages } from '../protocol/shell.ts';
import { readJson } from '../books/core/json-text.ts';
import { writeWholeFile } from '../books/store/whole-file.ts';

interface Remembered {
  id: string;
  version?: string;
  /** The mark of the machine that has this id. */
  machine?: string;
  /** What its windows have chosen for this device alone. */
  choices?: Readonly<Record<string, string>>;
}

function manufacturer(): string {
  if (process.platform === 'darwin') return 'Apple';
  const file = '/sys/class/dmi/id/sys_vendor';
  return existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
}

/** What this device is, and what the shell remembers of it from run to run. */
export class Device {
  readonly facts: DeviceFacts;
  onChoice: (choice: ShellMessages['choice-kept']) => void = () => undefined;
  private readonly file: string;
  private remembered: Remembered;

  constructor(folder: string, machine: string) {
    this.file = join(folder, 'device.json');
    const stored = existsSync(this.file) ? readJson<Remembered>(readFileSync(this.file, 'utf8')) : null;
    this.remembered = { id: randomUUID(), ...stored };
    const before = this.remembered.machine;
    if (machine && machine !== before) this.remember({ machine, ...(before && { id: randomUUID() }) });
    this.facts = {
      device_Id: this.remembered.id,
      type: type(),
      version: release(),
      hostname: hostname(),
      manufacturer: manufacturer(),
    };
  }

  get choices(): Readonly<Record<string, string>> {
    return this.remembered.choices ?? {};
  }

  choose(choice: ShellMessages['choice-kept']): void {
    const { name, text } = choice;
    const others = Object.entries(this.choices).filter(([one]) => one !== name);
    this.remember({ choices: Object.fromEntries(text === null ? others : [...others, [name, text]]) });
    this.onChoice(choice);
  }

  /** Whether another version ran here before; asked once, then this version is the known one. */
  isUpdated(version: string): boolean {
    const before = this.remembered.version;
    if (before !== version) this.remember({ version });
    return before !== undefined && before !== version;
  }

  private remember(news: Partial<Remembered>): void {
    this.remembered = { ...this.remembered, ...news };
    try {
      writeWholeFile(this.file, JSON.stringify(this.remembered));
    } catch (error) {
      console.error(error); // A full disk keeps nobody from going on.
    }
  }
}
