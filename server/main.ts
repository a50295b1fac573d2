import { moveFormerData } from './data-folder.ts';
import { run } from './run.ts';
import { settingsFrom } from './settings.ts';

/** What the system says about a folder or file that is not this user's to write, or about a disk that nobody can. */
const closed = /EACCES|EPERM|EROFS|unable to open database file|readonly database/;
const damaged = /malformed|not a database/;

try {
  moveFormerData(process.env);
  await run(async (app, { host, port }) => {
    console.log(`Quirewell server: ${await app.listen({ host, port })}`);
  });
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  console.error(
    code === 'EADDRINUSE'
      ? 'The port is taken: perhaps the server runs already. Stop the other program, or set QUIREWELL_SERVER_PORT.'
      : closed.test(message)
        ? `The server cannot write its data to ${settingsFrom(process.env).dataFolder}. Name a folder of yours in QUIREWELL_SERVER_DATA.`
        : damaged.test(message)
          ? `The data in ${settingsFrom(process.env).dataFolder} are damaged. Move this folder away, and copy your backup into an empty one.`
          : `The server cannot start: ${message}`,
  );
  process.exit(1);
}
