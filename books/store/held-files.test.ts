import { expect, test, vi } from 'vitest';
import { clearAway, whenLetGo } from './held-files.ts';

const refusal = (code: string) => Object.assign(new Error(code), { code });

test('a file that is held for a moment is waited for, and what was done is not undone by one that stays held', () => {
  const rename = vi.fn().mockImplementationOnce(() => {
    throw refusal('EPERM');
  });
  whenLetGo(rename);
  expect(rename).toHaveBeenCalledTimes(2);

  const held = vi.fn(() => {
    throw refusal('EBUSY');
  });
  expect(() => whenLetGo(held)).toThrow('EBUSY');
  clearAway(held);

  const onFullDisk = vi.fn(() => {
    throw refusal('ENOSPC');
  });
  expect(() => whenLetGo(onFullDisk)).toThrow('ENOSPC');
  expect(onFullDisk).toHaveBeenCalledOnce();
});
