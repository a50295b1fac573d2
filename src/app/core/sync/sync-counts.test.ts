import { expect, test } from 'vitest';
import { syncFeatureDataList, type SyncFeatureRow } from '../../../../books/core/sync-progress.ts';
import type { SyncNews } from '../../../../protocol/books.ts';
import { countNews } from './sync-counts.ts';

type News = { [Name in keyof SyncNews]: [Name, SyncNews[Name]] }[keyof SyncNews];

function after(...news: News[]) {
  let rows: readonly SyncFeatureRow[] = syncFeatureDataList();
  for (const [name, value] of news) rows = countNews(rows, name, value);
  return (store: string) => {
    const { showLoader, send, receive } = rows.find(({ id }) => id === store)!;
    return `${send.postCount}/${send.totalCount} ${receive.fetchCount}/${receive.totalCount}${showLoader ? ' …' : ''}`;
  };
}

test('records and settings are counted as they travel', () => {
  const counted = after(
    ['pullPostRecordResponse', { showLoader: false, postRecordList: { sale: 137 } }],
    ['postResponseData', { sale: 100 }],
    ['postResponseData', { sale: 37 }],
    ['postResponseData', { setting: 1 }],
    ['pullReceiveRecordResponse', { showLoader: false, pullRecordList: { sale: 1, product: 250 } }],
    ['pullEntityData', { sale: 1, product: 250 }],
    ['currentStartPullEntity', 'productIdList'],
    ['receiveResponseData', { product: 100 }],
    ['receiveResponseData', { product: 100 }],
  );
  expect(counted('sale')).toBe('137/137 0/1');
  expect(counted('setting')).toBe('1/1 0/0');
  expect(counted('pullRecordIds')).toBe('1/1 2/2');
  expect(counted('product')).toBe('0/0 200/250 …');
});

test('the next run counts from nothing', () => {
  expect(after(['postResponseData', { sale: 5 }], ['syncProcessStart', true])('sale')).toBe('0/0 0/0');
});
