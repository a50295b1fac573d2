import { hash } from 'node:crypto';
import { existsSync, readFileSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import { listen } from './free-port.ts';
import { signInWithGoogle } from './google.ts';

const never = new AbortController().signal;

/** Hands out a code for a challenge, and a token to whoever brings both the code and the word behind it. */
const challenges = new Map<string, string>();
const host = createServer(async (request, response) => {
  const { pathname, searchParams: asked } = new URL(request.url!, issuer);
  if (pathname === '/auth') {
    const code = `code-${challenges.size}`;
    challenges.set(code, asked.get('code_challenge')!);
    const answer = new URLSearchParams({ code, state: asked.get('state')! });
    response.writeHead(302, { Location: `${asked.get('redirect_uri')}/?${answer}` }).end();
    return;
  }
  const sent = new URLSearchParams(await text(request));
  const good = challenges.get(sent.get('code')!) === hash('sha256', sent.get('code_verifier')!, 'base64url');
  response.writeHead(good ? 200 : 400).end(JSON.stringify(good ? { id_token: 'who-it-is' } : {}));
});
const issuer = `http://127.0.0.1:${await listen(host, 0)}`;
const google = { clientId: 'app', clientSecret: 's', signInPage: `${issuer}/auth`, tokenAddress: `${issuer}/token` };
afterAll(() => host.close());

/** Where the page leads that the browser was given. */
const addressIn = (file: string) => /url=(.+?)"/.exec(readFileSync(file, 'utf8'))![1].replaceAll('&amp;', '&');

test('the browser’s visit ends in a token and a friendly word, and nobody else can read where it goes', async () => {
  let farewell = '';
  let page = '';
  const open = async (file: string) => {
    if (process.platform !== 'win32') expect(statSync(file).mode & 0o777).toBe(0o600);
    page = file;
    farewell = await (await fetch(addressIn(file), { headers: { 'Accept-Language': 'pt-BR' } })).text();
  };
  expect(await signInWithGoogle(google, never, open)).toBe('who-it-is');
  expect(farewell).toContain('voltar ao Quirewell');
  expect(existsSync(page)).toBe(false);
});

test('a code that another page slips in is not taken, nor what is no address; a refusal and a change of mind end the sign-in', async () => {
  const landing = (address: string, answer: Record<string, string>) =>
    fetch(`${new URL(address).searchParams.get('redirect_uri')}/?${new URLSearchParams(answer)}`);
  const stateOf = (address: string) => new URL(address).searchParams.get('state')!;

  const refused = signInWithGoogle(google, never, async (file) => {
    const address = addressIn(file);
    expect((await landing(address, { code: 'stolen', state: 'guessed' })).status).toBe(404);
    expect((await fetch(`${new URL(address).searchParams.get('redirect_uri')}//`)).status).toBe(404);
    await landing(address, { error: 'access_denied', state: stateOf(address) });
  });
  await expect(refused).rejects.toThrow('did not let the sign-in through');

  const person = new AbortController();
  const abandoned = signInWithGoogle(google, person.signal, async () => person.abort());
  await expect(abandoned).rejects.toThrow('given up');
});
