/**
 * A new password for someone who has forgotten theirs, on a server without mail. No proof is asked for: whoever can
 * write the server's data is the one who keeps it.
 */
import { existsSync } from 'node:fs';
import { stdin, stdout } from 'node:process';
import { createInterface } from 'node:readline/promises';
import { status } from '../protocol/wire.ts';
import { accountOf, emailOf, newPassword, relyingOn, setPassword } from './accounts.ts';
import { moveFormerData } from './data-folder.ts';
import { openDatabase, type DatabasePlace } from './database/database.ts';
import { Refusal } from './refusal.ts';
import { hashPassword } from './secrets.ts';
import { settingsFrom } from './settings.ts';

export async function choosePassword(place: DatabasePlace, email: string, password: string): Promise<void> {
  const hashed = await hashPassword(newPassword(password));
  const database = await openDatabase(place);
  try {
    const account = await accountOf(database, emailOf(email));
    if (!account) throw new Refusal(status.unknown, 'This e-mail address is not registered.');
    await relyingOn(database, account, ['email'], (transaction, { id }) => setPassword(transaction, id, hashed));
  } finally {
    await database.close();
  }
}

async function ask(): Promise<void> {
  moveFormerData(process.env);
  const place = settingsFrom(process.env);
  if (!place.database && !existsSync(place.dataFolder)) throw new Error(`There is no server in ${place.dataFolder}.`);
  const person = createInterface({ input: stdin, output: stdout });
  // What is piped comes all at once, and may have ended before the second question.
  const lines = person[Symbol.asyncIterator]();
  const answerTo = async (question: string): Promise<string> => {
    person.setPrompt(question);
    if (stdin.isTTY) person.prompt();
    else stdout.write(question);
    const { value, done } = await lines.next();
    if (done) throw new Error('Nothing was changed: it takes an e-mail address and a new password, a line each.');
    return value;
  };
  const email = await answerTo('E-mail address: ');
  const password = await answerTo('New password: ');
  person.close();
  await choosePassword(place, email, password);
  console.log('The password is changed. Every device has to sign in again.');
}

if (import.meta.main) {
  await ask().catch((error: Error) => {
    console.error(error.message);
    process.exitCode = 1;
  });
}
