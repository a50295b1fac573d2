import { AxeBuilder } from '@axe-core/playwright';
import { test as base, type Page } from '@playwright/test';
import { once } from 'node:events';
import { Program } from './program.ts';

interface Fixtures {
  program: Program;
}

/**
 * Each journey has a program and a profile to itself, and its `page` stands at the first screen.
 * Another device is `browser.newContext()` with a page that goes to `program.address`.
 */
export const test = base.extend<Fixtures>({
  program: async ({}, use) => {
    const program = await Program.prepare();
    const process = await program.start(/key=\S+\n/);
    await use(program);
    process.kill('SIGTERM');
    await once(process, 'close');
    program.clean();
  },
  page: async ({ page, program }, use) => {
    const faults: string[] = [];
    page.on('pageerror', (error) => faults.push(String(error.stack)));
    page.on('console', (message) => message.text().includes('Content Security Policy') && faults.push(message.text()));
    await page.goto(program.address);
    await use(page);
    base.expect(faults, 'The page has no faults of its own').toEqual([]);
  },
});

export const expect = base.expect;

/** What stands on the page can be used with a keyboard and a screen reader. Pop-ups lie outside its landmarks. */
export async function expectNoBarriers(page: Page): Promise<void> {
  // What is still fading in is not as legible as it will be. Spinners never end.
  await page.evaluate(async () => {
    const passing = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
    await Promise.allSettled(passing.map(({ finished }) => finished));
  });
  const { violations } = await new AxeBuilder({ page }).disableRules('region').analyze();
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target).join(', ')}`)).toEqual([]);
}
