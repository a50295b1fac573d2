import { syncFeatureDataList, type SyncFeatureRow } from '../../../../books/core/sync-progress.ts';
import type { SyncNews } from '../../../../protocol/books.ts';

type Rows = readonly SyncFeatureRow[];

const change = (rows: Rows, wanted: (row: SyncFeatureRow) => boolean, how: (row: SyncFeatureRow) => SyncFeatureRow) =>
  rows.map((row) => (wanted(row) ? how(row) : row));

const count = (
  rows: Rows,
  counts: Readonly<Record<string, number>>,
  how: (row: SyncFeatureRow, count: number) => Partial<SyncFeatureRow>,
) =>
  change(
    rows,
    ({ id }) => id in counts,
    (row) => ({ ...row, ...how(row, counts[row.id]) }),
  );

const announce = (rows: Rows, counts: Readonly<Record<string, number>>) =>
  count(rows, counts, (_, totalCount) => ({ receive: { totalCount, fetchCount: 0 } }));

/** The exchange of keys itself: how many kinds of records have changed. */
const countKinds = (
  rows: Rows,
  counts: Readonly<Record<string, number>> | null,
  how: (kinds: number) => Partial<SyncFeatureRow>,
) => {
  const kinds = Object.keys(counts ?? {}).length;
  return change(
    rows,
    ({ id }) => id === 'pullRecordIds',
    (row) => ({ ...row, ...how(kinds) }),
  );
};

/** How the rows of the detailed progress follow what a run tells about itself. */
const followers: { [Name in keyof SyncNews]?: (rows: Rows, value: SyncNews[Name]) => Rows } = {
  syncProcessStart: (rows, starts) => (starts ? syncFeatureDataList() : rows),
  pullPostRecordResponse: (rows, { postRecordList }) =>
    countKinds(
      count(rows, postRecordList ?? {}, (_, totalCount) => ({
        send: { totalCount, postCount: 0 },
      })),
      postRecordList,
      (kinds) => ({ send: { totalCount: kinds, postCount: kinds } }),
    ),
  postResponseData: (rows, counts) =>
    count(rows, counts, ({ send }, sent) => {
      const postCount = send.postCount + sent;
      // Settings are sent without a word before.
      return { send: { totalCount: Math.max(send.totalCount, postCount), postCount } };
    }),
  pullReceiveRecordResponse: (rows, { showLoader, pullRecordList }) =>
    countKinds(rows, pullRecordList, (kinds) => ({
      showLoader,
      receive: { totalCount: kinds, fetchCount: kinds },
    })),
  pullEntityData: announce,
  pullSettingEntityData: announce,
  receiveResponseData: (rows, counts) =>
    count(rows, counts, ({ receive: { totalCount, fetchCount } }, received) => ({
      receive: { totalCount, fetchCount: Math.min(fetchCount + received, totalCount) },
    })),
  currentStartPullEntity: (rows, list) =>
    change(
      rows,
      ({ entityId }) => entityId === list,
      (row) => ({ ...row, showLoader: true }),
    ),
  currentEndPullEntity: (rows, list) =>
    change(
      rows,
      ({ entityId }) => entityId === list,
      (row) => ({ ...row, showLoader: false }),
    ),
};

export const countNews = <Name extends keyof SyncNews>(rows: Rows, name: Name, value: SyncNews[Name]): Rows =>
  followers[name]?.(rows, value) ?? rows;
