import { expect, test, vi } from 'vitest';
import { decodeHeader, headerEncoding } from '../../protocol/wire.ts';
import { ServerClient } from './server-client.ts';

const answer =
  (body: string, status = 200) =>
  async () =>
    new Response(body, { status });

test.each([
  ['a reply is passed on as it came', answer('{"status":401,"message":"No"}'), { status: 401, message: 'No' }],
  ['no answer at all has the status 0', () => Promise.reject(new TypeError('offline')), { status: 0 }],
  [
    'an error of the transport brings its body',
    answer('{"a":1}', 502),
    { status: 502, httpError: { error: '{"a":1}' } },
  ],
  ['a page in the place of the reply is no answer', answer('<html>'), { status: 0, httpError: { status: 0 } }],
])('%s', async (_, send, expected) => {
  const client = new ServerClient('http://books/', send);
  const heard = vi.spyOn(client, 'onReply');
  const reply = await client.request('GET', 'any');
  expect(reply).toMatchObject(expected);
  expect(heard).toHaveBeenCalledTimes(reply.httpError ? 0 : 1);
});

test('a server that does not answer in time has the status 0', async () => {
  const never = (_: unknown, options?: RequestInit) =>
    new Promise<Response>((_, reject) =>
      options!.signal!.addEventListener('abort', () => reject(options!.signal!.reason)),
    );
  expect(await new ServerClient('http://books/', never).request('GET', 'any', { timeout: 5 })).toMatchObject({
    status: 0,
  });
});

test('a long answer may take its time, as long as it goes on', async () => {
  const slowly = async () =>
    new Response(
      new ReadableStream({
        async start(line) {
          for (const part of '{"status":200}') {
            await new Promise((done) => setTimeout(done, 20));
            line.enqueue(new TextEncoder().encode(part));
          }
          line.close();
        },
      }),
    );
  expect(await new ServerClient('http://books/', slowly).request('GET', 'any', { timeout: 200 })).toEqual({
    status: 200,
  });
});

test.each([
  ['of any script', { 'User-Name': 'जया@दुकान.भारत', Password: 'пароль 100%' }, false],
  ['with a blank at the end', { 'User-Name': 'jaya@shop.example', Password: 'abacus ' }, false],
  ['that every server reads', { 'User-Name': 'jaya@shop.example', Password: '100%25' }, true],
])('names and passwords %s arrive', async (_, headers, isPlain) => {
  const send = vi.fn(answer('{"status":200}'));
  await new ServerClient('http://books/', send).request('POST', 'login', { headers, body: {} });
  const sent = Object.fromEntries(new Headers((send.mock.calls as unknown as [string, RequestInit][])[0][1].headers));
  expect(Object.keys(headers).map((name) => decodeHeader(sent, name))).toEqual(Object.values(headers));
  expect(sent['user-name'] === headers['User-Name'] && !(headerEncoding in sent)).toBe(isPlain);
});
