import { buildApp } from './app.ts';
import { settingsFrom } from './settings.ts';

// Whatever folder it is given: books and password hashes are nobody else's to read.
process.umask(0o077);

try {
  const settings = settingsFrom(process.env);
  const app = await buildApp(settings);
  let stopping = false;
  const stop = async () => {
    if (stopping) return;
    stopping = true;
    await app.close();
    process.exit();
  };
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.on(signal, stop);

  const address = await app.listen({ host: settings.host, port: settings.port });
  console.log(`Quirewell server: ${address}`);
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  console.error(
    code === 'EADDRINUSE'
      ? 'The port is taken: perhaps the server runs already. Stop the other program, or set QUIREWELL_SERVER_PORT.'
      : `The server cannot start: ${message}`,
  );
  process.exit(1);
}
