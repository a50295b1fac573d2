import type { Page } from '@playwright/test';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { close, expect, test } from './quirewell.ts';

test('a browser keeps the key to itself, whoever else listens on this machine', async ({ page, program, browser }) => {
  const { key } = JSON.parse(readFileSync(join(program.folder, 'running.json'), 'utf8'));
  const signIn = (tab: Page) => expect(tab.getByLabel('E-mail')).toBeVisible();
  await expect(page.getByLabel('E-mail')).toBeFocused();
  const invitation = program.said.match(/http:\S+key=\S+/)![0];
  await signIn(page);
  await page.reload();
  await signIn(page);
  const history = await (await page.context().newCDPSession(page)).send('Page.getNavigationHistory');
  expect(JSON.stringify(history)).not.toMatch(/key=/);

  const heard: string[] = [];
  const stranger = createServer(({ url, headers }, response) => {
    heard.push(url + JSON.stringify(headers));
    response.end();
  }).listen(0, '127.0.0.1');
  await once(stranger, 'listening');
  await page.goto(`http://127.0.0.1:${(stranger.address() as AddressInfo).port}`);
  expect(heard[0]).not.toMatch(new RegExp(`${key}|key=|cookie|referer`, 'i'));
  stranger.close();

  const tab = await page.context().newPage();
  await tab.goto(new URL('/home/register', program.address).href);
  await signIn(tab);
  // An address that was used stands in the history: it opens nothing for anybody else.
  const other = await (await browser.newContext()).newPage();
  await other.goto(invitation);
  await expect(other.getByText('Quirewell does not know this browser.')).toBeVisible();
  await other.goto(program.address);
  await signIn(other);
  await close(other.context());
});
