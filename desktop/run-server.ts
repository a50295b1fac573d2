import process from 'node:process';

/** Runs the server for the shell: when the shell is gone, however it went, the server ends too. */
process.on('disconnect', () => process.kill(process.pid, 'SIGTERM'));
process.channel!.unref();

await import(import.meta.resolve('../server/main.ts'));
process.send!('ready');
