#!/usr/bin/env node
/**
 * Debian's Firefox for the journeys. The test tool also says things to it that only newer ones know, and gives up when it
 * does not understand: those are answered here.
 */
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';

const program = '/usr/bin/firefox-esr';

export const findFirefox = (): boolean => existsSync(program);

const unknownThere = 'emulation.setMediaFeaturesOverride';

function run(): void {
  const firefox = spawn(program, process.argv.slice(2), { stdio: ['ignore', 'ignore', 'pipe'] });
  firefox.once('exit', (code) => process.exit(code ?? 0));
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.on(signal, () => firefox.kill(signal));

  const server = createServer().listen(0, '127.0.0.1');
  let said = '';
  firefox.stderr.on('data', (text) => {
    said += text;
    const address = /WebDriver BiDi listening on (ws:\S+)\n/.exec(said)?.[1];
    if (!address) return;
    said = '';
    new WebSocketServer({ server }).on('connection', (tool, { url }) => {
      const browser = new WebSocket(address + url);
      const early: string[] = [];
      browser.on('open', () => early.forEach((message) => browser.send(message)));
      browser.on('message', (message) => tool.send(String(message)));
      browser.on('close', () => tool.close());
      tool.on('close', () => browser.close());
      tool.on('message', (data) => {
        const message = String(data);
        const { id, method } = JSON.parse(message);
        if (method === unknownThere) tool.send(JSON.stringify({ type: 'success', id, result: {} }));
        else if (browser.readyState === WebSocket.OPEN) browser.send(message);
        else early.push(message);
      });
    });
    console.error(`WebDriver BiDi listening on ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  });
}

if (import.meta.main) run();
