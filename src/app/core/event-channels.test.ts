import { expect, test } from 'vitest';
import { EventChannels } from './event-channels.ts';

test('news reaches who asked for it, late ones on demand, and nobody who has left', () => {
  const channels = new EventChannels<{ hidden: boolean; type: number }>();
  const heard: string[] = [];
  const stop = channels.on('hidden', (hidden) => heard.push(`frame ${hidden}`));
  channels.on('type', (type) => heard.push(`form ${type}`), { replay: true });
  channels.emit('hidden', false);
  channels.on('hidden', () => heard.push('not replayed'));
  channels.on('hidden', (hidden) => heard.push(`late ${hidden}`), { replay: true });
  stop();
  channels.emit('type', 5);
  expect(heard).toEqual(['frame false', 'late false', 'form 5']);
});
