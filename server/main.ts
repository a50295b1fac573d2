import { run } from './run.ts';

try {
  await run(async (app, { host, port }) => {
    console.log(`Quirewell server: ${await app.listen({ host, port })}`);
  });
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  console.error(
    code === 'EADDRINUSE'
      ? 'The port is taken: perhaps the server runs already. Stop the other program, or set QUIREWELL_SERVER_PORT.'
      : `The server cannot start: ${message}`,
  );
  process.exit(1);
}
