import { createServer } from 'node:net';
import { expect, test } from 'vitest';
import { listen } from './free-port.ts';

test('ports that the system keeps for others are passed over, also when they are many', async () => {
  const server = createServer();
  const really = server.listen.bind(server) as (port: number, host: string) => typeof server;
  server.listen = ((port: number, host: string) => {
    if (port >= 4750) return really(port, host);
    process.nextTick(() => server.emit('error', Object.assign(new Error('denied'), { code: 'EACCES' })));
    return server;
  }) as typeof server.listen;
  expect(await listen(server, 4437)).toBeGreaterThanOrEqual(4750);
  server.close();
});
