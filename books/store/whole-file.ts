import { renameSync, writeFileSync } from 'node:fs';
import { whenLetGo } from './held-files.ts';

/** Writes the file whole beside the old one, so that a power cut leaves one or the other. Only its owner can read it. */
export function writeWholeFile(file: string, text: string): void {
  writeFileSync(`${file}.new`, text, { flush: true, mode: 0o600 });
  whenLetGo(() => renameSync(`${file}.new`, file));
}
