import { explainListenError } from '../protocol/environment.ts';
import { moveFormerData } from './data-folder.ts';
import { run } from './run.ts';
import { settingsFrom } from './settings.ts';

/** Errors of a folder that can't be created or written. */
const notWritable = /EACCES|EPERM|EROFS|mkdir|unable to open database file|readonly database/;
const damaged = /malformed|not a database/;

function explain(error: Error): string {
  const message = explainListenError(error);
  if (message.startsWith('listen EADDRINUSE'))
    return 'The port is taken: perhaps the server runs already. Stop the other program, or set QUIREWELL_SERVER_PORT.';
  if (notWritable.test(message))
    return `The server cannot write its data to ${settingsFrom(process.env).dataFolder}. Name a folder of yours in QUIREWELL_SERVER_DATA.`;
  if (damaged.test(message))
    return `The data in ${settingsFrom(process.env).dataFolder} are damaged. Move this folder away, and copy your backup into an empty one.`;
  return `The server cannot start: ${message}`;
}

try {
  moveFormerData(process.env);
  await run(async (app, { host, port }) => {
    console.log(`Quirewell server: ${await app.listen({ host, port })}`);
  });
} catch (error) {
  console.error(explain(error as Error));
  process.exit(1);
}
