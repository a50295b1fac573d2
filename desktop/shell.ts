import { once } from 'node:events';
import { mkdirSync, readFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import { type AppConfig, configPath } from '../protocol/shell.ts';
import { Bridge } from './bridge.ts';
import { findBrowser } from './browser.ts';
import { Device } from './device.ts';
import { Door } from './door.ts';
import { Pages, policyText } from './pages.ts';
import { Paper, sheetPath } from './paper.ts';
import { picturePath, Pictures } from './pictures.ts';
import { shellServices } from './services.ts';
import type { Settings } from './settings.ts';

export const frontPath = '/bring-forward';
const timeBetweenSyncs = 5 * 60_000;

const securityHeaders = {
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Resource-Policy': 'same-origin',
};

function configFrom(settings: Settings): AppConfig {
  const { version } = JSON.parse(readFileSync(join(import.meta.dirname, '../package.json'), 'utf8'));
  return {
    buildType: 'DESKTOP',
    baseUrl: settings.server ?? `http://127.0.0.1:${settings.serverPort}/`,
    googleOauthUrl: settings.google.clientId && settings.google.signInPage,
    geolocationUrl: settings.geolocationUrl,
    supportEmail: settings.supportEmail,
    version,
  };
}

export interface Shell {
  readonly door: Door;
  stop(): Promise<void>;
}

/**
 * Serves the interface on its one address and does for its pages what a page may not.
 * `bringForward` answers whether there is a window that could be brought.
 */
export async function startShell(settings: Settings, builtPages: string, bringForward: () => boolean): Promise<Shell> {
  const address = `http://127.0.0.1:${settings.port}`;
  const config = configFrom(settings);
  const outside = [config.baseUrl, config.geolocationUrl].filter(Boolean).map((url) => new URL(url).origin);
  const pages = new Pages(builtPages, {
    'default-src': "'none'",
    'script-src': "'self'",
    'style-src': "'self'",
    'font-src': "'self'",
    'img-src': `'self' data: blob: ${outside[0]}`,
    'worker-src': "'self'",
    'connect-src': ["'self'", address.replace('http', 'ws'), ...outside].join(' '),
    'base-uri': "'self'",
    'form-action': "'none'",
    'frame-ancestors': "'none'",
  });

  mkdirSync(settings.dataFolder, { recursive: true, mode: 0o700 });
  const door = new Door(address);
  const device = new Device(settings.dataFolder);
  const pictures = new Pictures(join(settings.dataFolder, 'pictures'), config.baseUrl);
  const paper = new Paper(findBrowser(settings.browser), address);

  function answerSheet(id: string, response: ServerResponse): void {
    const sheet = paper.take(id);
    if (!sheet) return void response.writeHead(404).end();
    const policy = {
      'default-src': "'none'",
      'script-src': sheet.nonce ? `'nonce-${sheet.nonce}'` : "'none'",
      'style-src': "'self' 'unsafe-inline'",
      'font-src': "'self' data:",
      'img-src': `'self' data: ${outside[0]}`,
    };
    response.setHeader('Content-Security-Policy', policyText(policy));
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.end(sheet.html);
  }

  function answerPicture(file: string, response: ServerResponse): void {
    const picture = pictures.read(file);
    if (!picture) return void response.writeHead(404).end();
    response.setHeader('Content-Type', extname(file) === '.png' ? 'image/png' : 'image/jpeg');
    response.setHeader('Cache-Control', 'private, max-age=31536000, immutable');
    response.end(picture);
  }

  function answer(request: IncomingMessage, response: ServerResponse): void {
    const { pathname, searchParams } = new URL(request.url!, address);
    for (const [name, value] of Object.entries(securityHeaders)) response.setHeader(name, value);
    if (door.admits(searchParams.get('key') ?? '')) {
      const cookie = `${door.cookie}; Path=/; HttpOnly; SameSite=Strict`;
      response.writeHead(303, { 'Set-Cookie': cookie, Location: pathname }).end();
    } else if (pathname === configPath) {
      response.setHeader('Content-Type', 'application/json');
      response.setHeader('Cache-Control', 'no-store');
      response.end(JSON.stringify(config));
    } else if (pathname.startsWith(sheetPath)) {
      answerSheet(pathname.slice(sheetPath.length), response);
    } else if (pathname !== frontPath && !pathname.startsWith(picturePath)) {
      pages.answer(pathname, request, response);
    } else if (!door.knows(request)) {
      response.writeHead(403).end();
    } else if (pathname === frontPath) {
      response.end(JSON.stringify({ hasWindow: bringForward() }));
    } else {
      answerPicture(pathname.slice(picturePath.length), response);
    }
  }

  const server = createServer((request, response) => {
    try {
      answer(request, response);
    } catch (error) {
      console.error(request.url, error);
      response.writeHead(500).end();
    }
  });

  await once(server.listen(settings.port, '127.0.0.1'), 'listening');

  let isUpdated = device.isUpdated(config.version);
  const bridge = new Bridge(server, door, shellServices(settings.google, device, pictures, paper), (page) => {
    page.tell('device-facts', device.facts);
    page.tell('shell-started', null);
    if (isUpdated) page.tell('showWhatsNew', null);
    isUpdated = false;
  });
  const syncs = setInterval(() => bridge.tellAll('sync-trigger', true), timeBetweenSyncs);

  return {
    door,
    async stop() {
      clearInterval(syncs);
      bridge.close();
      server.close();
      server.closeAllConnections();
      await once(server, 'close');
    },
  };
}
