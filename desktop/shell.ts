import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { extname, join } from 'node:path';
import type { Duplex } from 'node:stream';
import type { BooksOrder } from '../books/main.ts';
import { booksPath } from '../protocol/books.ts';
import { type AppConfig, configPath, keyName } from '../protocol/shell.ts';
import { Bridge } from './bridge.ts';
import { findBrowser } from './browser.ts';
import { Device } from './device.ts';
import { frontPath, openingPath, type Door } from './door.ts';
import { KeptProcess } from './kept-process.ts';
import { LocalServer } from './local-server.ts';
import { machineMark } from './machine.ts';
import { Pages, policyText } from './pages.ts';
import { Paper, sheetPath } from './paper.ts';
import { picturePath, Pictures } from './pictures.ts';
import { shellServices } from './services.ts';
import type { EarlyPort } from './early-port.ts';
import type { Settings } from './settings.ts';

const timeBetweenSyncs = 5 * 60_000;
/** What only those may see who know this run's key. Sheets and pictures have addresses that nobody can guess. */
const own = [frontPath, configPath];

const securityHeaders = {
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Resource-Policy': 'same-origin',
};

function configFrom(settings: Settings): Omit<AppConfig, 'choices'> {
  const { version } = JSON.parse(readFileSync(join(import.meta.dirname, '../package.json'), 'utf8'));
  return {
    buildType: 'DESKTOP',
    googleOauthUrl: settings.google.clientId && settings.google.signInPage,
    supportEmail: settings.supportEmail,
    version,
    choosesPasswords: !settings.server && !settings.hasMail,
  };
}

export interface Shell {
  readonly door: Door;
  /** Settles when the books can be asked. Pages that come before wait for their answers. */
  readonly ready: Promise<void>;
  stop(): Promise<void>;
}

/**
 * Serves the interface on its one address, does for its pages what a page may not, and brings them to their books.
 * `bringForward` answers whether there is a window that could be brought.
 */
export async function startShell(
  settings: Settings,
  { server, door, serve, close }: EarlyPort,
  builtPages: string,
  bringForward: () => boolean,
): Promise<Shell> {
  const config = configFrom(settings);
  const [machine, localServer] = await Promise.all([
    machineMark(),
    settings.server ? null : LocalServer.start(settings),
  ]);
  const booksServer = localServer?.address ?? settings.server!;
  const pictureHost = new URL(booksServer).origin;
  const pages = new Pages(builtPages, (request) => ({
    'default-src': "'none'",
    'script-src': "'self'",
    'style-src': "'self'",
    'font-src': "'self'",
    'img-src': `'self' data: blob: ${pictureHost}`,
    // Workbooks of long lists are packed beside the window.
    'worker-src': "'self' blob:",
    'connect-src': `'self' ${door.cameTo(request).replace('http', 'ws')}`,
    'base-uri': "'self'",
    'form-action': "'none'",
    'frame-ancestors': "'none'",
  }));

  const device = new Device(settings.dataFolder, machine);
  const pictures = new Pictures(join(settings.dataFolder, 'pictures'), booksServer);
  const paper = new Paper(findBrowser(settings.browser), door);

  /** Hands a browser the key and leads it on, to an address that tells nothing. */
  function welcome(response: ServerResponse): void {
    const nonce = randomBytes(16).toString('base64');
    response.setHeader(
      'Content-Security-Policy',
      policyText({ 'default-src': "'none'", 'script-src': `'nonce-${nonce}'` }),
    );
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.setHeader('Cache-Control', 'no-store');
    response.end(`<!doctype html><title>Quirewell</title>
<script nonce="${nonce}">
  localStorage.setItem('${keyName}', '${door.key}');
  location.replace('/');
</script>`);
  }

  function answerSheet(id: string, response: ServerResponse): void {
    const sheet = paper.take(id);
    if (!sheet) return void response.writeHead(404).end();
    const policy = {
      'default-src': "'none'",
      'style-src': "'self' 'unsafe-inline'",
      'font-src': "'self' data:",
      'img-src': `'self' data: ${pictureHost}`,
    };
    response.setHeader('Content-Security-Policy', policyText(policy));
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.end(sheet);
  }

  function answerPicture(file: string, response: ServerResponse): void {
    const picture = pictures.read(file);
    if (!picture) return void response.writeHead(404).end();
    response.setHeader('Content-Type', extname(file) === '.png' ? 'image/png' : 'image/jpeg');
    response.setHeader('Cache-Control', 'no-store');
    response.end(picture);
  }

  function answer(request: IncomingMessage, response: ServerResponse): void {
    const { pathname, searchParams } = new URL(request.url!, door.address);
    for (const [name, value] of Object.entries(securityHeaders)) response.setHeader(name, value);
    const invitation = searchParams.get('key');
    if (invitation !== null) {
      if (door.admits(invitation)) welcome(response);
      // This browser may know the key already.
      else response.writeHead(303, { Location: '/' }).end();
    } else if (own.includes(pathname) && !door.knows(request)) {
      response.writeHead(403).end();
    } else if (pathname === configPath) {
      response.setHeader('Content-Type', 'application/json');
      response.setHeader('Cache-Control', 'no-store');
      response.end(JSON.stringify({ ...config, choices: device.choices } satisfies AppConfig));
    } else if (pathname === openingPath) {
      response.setHeader('Content-Type', 'text/html; charset=utf-8');
      response.end('<!doctype html><title>Quirewell</title>');
    } else if (pathname.startsWith(sheetPath)) {
      answerSheet(pathname.slice(sheetPath.length), response);
    } else if (pathname === frontPath) {
      response.end(JSON.stringify({ invitation: bringForward() ? null : door.invite() }));
    } else if (pathname.startsWith(picturePath)) {
      answerPicture(pathname.slice(picturePath.length), response);
    } else {
      pages.answer(pathname, request, response);
    }
  }

  serve((request, response) => {
    // A malformed address is no fault of this program, and nothing for its log.
    if (!URL.canParse(request.url!, door.address)) return void response.writeHead(400).end();
    try {
      answer(request, response);
    } catch (error) {
      console.error(request.url, error);
      response.writeHead(500).end();
    }
  });

  const { version } = config;
  const { geolocationUrl } = settings;
  const folder = join(settings.dataFolder, 'books');
  const { facts } = device;
  const order: BooksOrder = { begin: { folder, server: booksServer, version, facts, machine, geolocationUrl } };
  const books = new KeptProcess({ name: 'books', script: '../books/main.ts', begin: order });
  /** The line itself goes to the books: what they say is not read here. */
  const toBooks = ({ headers, method, url }: IncomingMessage, connection: Duplex) =>
    books.hand({ knock: { headers, method, url } } satisfies BooksOrder, connection as Socket);

  let isUpdated = device.isUpdated(config.version);
  const services = shellServices(settings, device, pictures, paper);
  const bridge = new Bridge(server, door, services, { [booksPath]: toBooks }, (page) => {
    page.tell('shell-started', null);
    if (localServer?.trouble) page.tell('server-trouble', localServer.trouble);
    if (isUpdated) page.tell('showWhatsNew', null);
    isUpdated = false;
  });
  device.onChoice = (choice) => bridge.tellAll('choice-kept', choice);
  if (localServer) localServer.onTrouble = (trouble) => bridge.tellAll('server-trouble', trouble);
  const syncs = setInterval(() => bridge.tellAll('sync-trigger', true), timeBetweenSyncs);

  return {
    door,
    ready: books.ready(),
    async stop() {
      clearInterval(syncs);
      // Nobody waits for its end: it counts the lines that it has given away.
      close();
      bridge.close();
      await Promise.all([books.stop(), localServer?.stop()]);
      server.closeAllConnections();
    },
  };
}
