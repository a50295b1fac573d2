import type { DeviceNotice, UnreadNotice } from '../../protocol/books.ts';
import type { StoredBooks } from '../store/stored-books.ts';

/** Shows a message, which also stays in the bell until the user has opened or dismissed it. */
export function notify(
  books: StoredBooks,
  tell: (channel: 'device-notice', notice: UnreadNotice) => void,
  notice: DeviceNotice,
): void {
  const { textKey, records, settings = [] } = notice;
  const subjects = [...records.map((record) => record.key), ...settings.map(({ name }) => name)].sort();
  const unread: UnreadNotice = { ...notice, key: [textKey, ...subjects].join(' '), createdDate: Date.now() };
  tell('device-notice', unread);
  books.write((draft) => void draft.put('notices', { ...unread }));
}
