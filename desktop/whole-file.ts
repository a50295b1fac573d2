import { renameSync, writeFileSync } from 'node:fs';

/** Writes the file whole beside the old one, so that a power cut leaves one or the other. */
export function writeWholeFile(file: string, text: string): void {
  writeFileSync(`${file}.new`, text, { flush: true });
  renameSync(`${file}.new`, file);
}
