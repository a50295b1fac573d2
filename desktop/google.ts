import { spawn } from 'node:child_process';
import { hash, randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Settings } from './settings.ts';

const farewells: Record<string, string> = {
  en: 'You can close this page and go back to Quirewell.',
  es: 'Puede cerrar esta página y volver a Quirewell.',
  hi: 'आप यह पेज बंद करके Quirewell पर लौट सकते हैं।',
  pt: 'Você pode fechar esta página e voltar ao Quirewell.',
};

/** Opens a page where the person's own passwords and accounts are: in the system's browser. */
function openInSystemBrowser(file: string): Promise<void> {
  const [program, ...words] = (
    { darwin: ['open'], win32: ['rundll32', 'url.dll,FileProtocolHandler'] } as Partial<Record<string, string[]>>
  )[process.platform] ?? ['xdg-open'];
  return new Promise((resolve, reject) => {
    const opener = spawn(program, [...words, file], { stdio: 'ignore', detached: true });
    opener.once('error', () => reject(new Error('This system has no browser to sign in with.')));
    opener.once('spawn', resolve);
    opener.unref();
  });
}

const random = () => randomBytes(32).toString('base64url');

/**
 * A page that leads on to an address. Everybody on this machine sees with which words a browser is started, but not what
 * stands in a person's own files. Some browsers see neither hidden folders nor the system's temporary one.
 */
async function pageLeadingTo(address: string): Promise<string> {
  const file = join(homedir(), `quirewell-${randomUUID()}.html`);
  const page = `<!doctype html><meta http-equiv="refresh" content="0; url=${address.replaceAll('&', '&amp;')}">`;
  await writeFile(file, page, { mode: 0o600, flag: 'wx' });
  return file;
}

/**
 * Google sign-in as programs on a person's own machine do it: the browser comes back to a port that is open for this
 * one visit, and the code it brings is worth nothing without the word that only this function knows.
 */
export async function signInWithGoogle(
  google: Settings['google'],
  signal: AbortSignal,
  open = openInSystemBrowser,
): Promise<string> {
  const state = random();
  const verifier = random();
  const landing = createServer();
  let page = '';
  const visit = new Promise<URLSearchParams>((resolve, reject) => {
    signal.addEventListener('abort', () => reject(new Error('The sign-in was given up.')), { once: true });
    landing.on('request', (request, response) => {
      // Anybody on this machine can send anything, also what is no address.
      const visited = URL.parse(request.url!, 'http://localhost');
      if (visited?.pathname !== '/' || visited.searchParams.get('state') !== state) {
        response.writeHead(404).end();
        return;
      }
      const language = request.headers['accept-language']?.slice(0, 2) ?? '';
      response.writeHead(200, { 'Content-Type': 'text/plain; charset=utf-8', Connection: 'close' });
      response.end(farewells[language] ?? farewells['en']);
      resolve(visited.searchParams);
    });
  });
  visit.catch(() => {}); // Given up while the browser was still being opened: the await below never comes.
  try {
    signal.throwIfAborted();
    await once(landing.listen(0, '127.0.0.1'), 'listening');
    const redirect = `http://127.0.0.1:${(landing.address() as AddressInfo).port}`;
    const address = new URL(google.signInPage);
    address.search = new URLSearchParams({
      client_id: google.clientId,
      redirect_uri: redirect,
      response_type: 'code',
      scope: 'openid email profile',
      state,
      code_challenge: hash('sha256', verifier, 'base64url'),
      code_challenge_method: 'S256',
    }).toString();
    page = await pageLeadingTo(address.href);
    await open(page);
    const code = (await visit).get('code');
    if (!code) throw new Error('Google did not let the sign-in through.');

    const reply = await fetch(google.tokenAddress, {
      method: 'POST',
      signal,
      body: new URLSearchParams({
        client_id: google.clientId,
        client_secret: google.clientSecret,
        code,
        code_verifier: verifier,
        grant_type: 'authorization_code',
        redirect_uri: redirect,
      }),
    });
    const { id_token } = (await reply.json()) as { id_token?: string };
    if (!reply.ok || !id_token) throw new Error(`Google refused the sign-in (${reply.status}).`);
    return id_token;
  } finally {
    if (page) await rm(page, { force: true });
    landing.close();
  }
}
