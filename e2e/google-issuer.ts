import { exportJWK, generateKeyPair, SignJWT } from 'jose';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

/** Lets everybody in as one person, in place of Google and of the system's browser. */
export async function startIssuer(email: string): Promise<{ environment: Record<string, string>; stop(): void }> {
  const { publicKey, privateKey } = await generateKeyPair('ES256');
  const key = { ...(await exportJWK(publicKey)), alg: 'ES256', kid: 'test' };
  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url!, issuer);
    if (pathname === '/sign-in') {
      const state = searchParams.get('state')!;
      const back = `${searchParams.get('redirect_uri')}?${new URLSearchParams({ code: 'let-me-in', state })}`;
      return response.writeHead(302, { Location: back }).end();
    }
    const idToken = () =>
      new SignJWT({ email, email_verified: true, name: 'Ida Bergstrom' })
        .setProtectedHeader({ alg: 'ES256', kid: 'test' })
        .setIssuer(issuer)
        .setAudience('quirewell')
        .setExpirationTime('5m')
        .sign(privateKey);
    const answer = pathname === '/keys' ? { keys: [key] } : { id_token: await idToken() };
    return response.setHeader('Content-Type', 'application/json').end(JSON.stringify(answer));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const issuer = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const programs = mkdtempSync(join(tmpdir(), 'quirewell-browser-'));
  const browser = join(programs, 'xdg-open');
  // A line that begins with #! knows no blanks in the path of Node.
  writeFileSync(browser, `#!/bin/sh\nexec "${process.execPath}" "$0.js" "$@"\n`);
  writeFileSync(
    `${browser}.js`,
    `const page = require('node:fs').readFileSync(process.argv[2], 'utf8');
fetch(/url=(.+?)"/.exec(page)[1].replaceAll('&amp;', '&'));
`,
  );
  chmodSync(browser, 0o755);
  return {
    environment: {
      PATH: programs + delimiter + process.env['PATH'],
      QUIREWELL_GOOGLE_CLIENT_ID: 'quirewell',
      QUIREWELL_GOOGLE_SIGN_IN: `${issuer}/sign-in`,
      QUIREWELL_GOOGLE_TOKENS: `${issuer}/tokens`,
      QUIREWELL_GOOGLE_ISSUER: issuer,
      QUIREWELL_GOOGLE_KEYS: `${issuer}/keys`,
    },
    stop: () => void server.close(),
  };
}
