import { randomBytes } from 'node:crypto';
import { globSync, readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import { gzipSync } from 'node:zlib';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.woff2': 'font/woff2',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
};
const packable = new Set(['.js', '.css', '.json', '.svg', '.txt']);

interface BuiltFile {
  body: Buffer;
  packed?: Buffer;
}

/**
 * The built interface, read once: a build made meanwhile never mixes with the one in the window,
 * and no request is ever turned into a path on the disk.
 */
export class Pages {
  private readonly files: Map<string, BuiltFile>;
  private readonly index: string;
  private readonly policy: (request: IncomingMessage) => Record<string, string>;

  constructor(folder: string, policy: Pages['policy']) {
    const names = globSync('**/*.*', { cwd: folder });
    this.files = new Map(
      names.map((name) => [`/${name.replaceAll('\\', '/')}`, { body: readFileSync(join(folder, name)) }]),
    );
    const index = this.files.get('/index.html');
    if (!index) throw new Error(`There is no built interface in ${folder}.`);
    this.index = index.body.toString();
    this.policy = policy;
  }

  answer(path: string, request: IncomingMessage, response: ServerResponse): void {
    const type = extname(path);
    const file = this.files.get(path);
    // What ends like no file belongs to the interface's own routes, as "/settings/banking-paypal.me" does.
    if (path === '/index.html' || (!file && !types[type])) return this.answerIndex(request, response);
    if (!file) {
      response.writeHead(404).end();
      return;
    }
    const named = /^\/(?!assets\/).+-[\w-]{8}\.\w+$/.test(path);
    response.setHeader('Content-Type', types[type] ?? 'application/octet-stream');
    response.setHeader('Cache-Control', named ? 'public, max-age=31536000, immutable' : 'no-cache');
    response.setHeader('Vary', 'Accept-Encoding');
    if (packable.has(type) && /\bgzip\b/.test(String(request.headers['accept-encoding']))) {
      response.setHeader('Content-Encoding', 'gzip');
      response.end((file.packed ??= gzipSync(file.body)));
    } else {
      response.end(file.body);
    }
  }

  private answerIndex(request: IncomingMessage, response: ServerResponse): void {
    const nonce = randomBytes(16).toString('base64');
    const policy = this.policy(request);
    policy['style-src'] += ` 'nonce-${nonce}'`;
    response.setHeader('Content-Type', types['.html']);
    response.setHeader('Cache-Control', 'no-store');
    response.setHeader('Content-Security-Policy', policyText(policy));
    response.end(this.index.replace('<app-root', `<app-root ngCspNonce="${nonce}"`));
  }
}

export const policyText = (policy: Record<string, string>): string =>
  Object.entries(policy)
    .map(([rule, sources]) => `${rule} ${sources}`)
    .join('; ');
