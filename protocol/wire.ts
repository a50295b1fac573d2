/** What the interface and the server say to each other. Every reply is JSON with a numeric `status`. */

export const status = {
  done: 200,
  /** Also success: the sign-in of an account that was known, and of one with a verified address. */
  doneKnown: 1012,
  doneVerified: 1013,
  wrongLogin: 401,
  unknown: 402,
  tokenInvalid: 403,
  tokenExpired: 406,
  taken: 409,
  /** The server has no such organisation: it has lost its data, or is another one. */
  booksUnknown: 410,
  /**
   * The server does not know the mark that a device has shown: an earlier copy of its data is in their place. The `mark` of
   * this answer is the last one of that copy; a later one than was shown says that perhaps only this device was not known.
   */
  putBack: 412,
  /** More than a request or an answer may hold. Several records come one by one, however large they are. */
  tooLarge: 413,
  alreadyVerified: 502,
  /** The server has no mail server to send with. */
  noMail: 501,
  /** The mail server says that nobody can be reached at the address. */
  addressRefused: 550,
  accountDeleted: 424,
  /** A device that cannot be given up, and one that keeps its name. */
  deviceStays: 416,
  deviceNameStays: 703,
  /** Another organisation's online store has this name. */
  storeNameTaken: 703,
  googleRefused: 2003,
  /** A sign-in with Google that was sent with `endsPassword` set to false, to an account whose address nobody has confirmed. */
  endsPassword: 428,
} as const;

/** Relative to the server's address. The synchronisation's own requests stand at the end. */
export const paths = {
  login: 'login',
  loginWithCode: 'loginWithAndroidUniqueCode',
  /** GET: a signed-in device gets the code with which another one signs in. */
  newCode: 'uniqueCode',
  socialLogin: 'social-login',
  socialRegister: 'social-register',
  register: 'UserRegistration',
  forgotPassword: 'forgotPassword',
  changePassword: 'changePassword',
  verifyEmail: 'verifyEmailForWeb',
  resendVerification: 'resendEmailVerificationForWeb',
  changeEmail: 'changeEmailForWeb',
  loginResponse: 'getLoginResponse',
  validateToken: 'validate/tokenWeb',
  /** POST: the token is worth nothing from now on, also an expired one. */
  signOut: 'signOut',
  feedback: 'AddFeedback',
  /** POST, without a token: what a phone could not send, as text in `data`, for the people who mend such records. */
  reportUnsent: 'sendUnsyncRecords',
  /** GET: the account's devices. So answer, too, the naming of one and the giving up of one. */
  devices: 'devices',
  nameDevice: 'devices/name',
  disownDevice: 'devices/disown',
  /**
   * GET: where visitors find the online stores of this server. POST: names the organisation's store, switches it on or
   * off, and answers with the organisation's record. Its name is fixed from then on.
   */
  onlineStore: 'online-store',
  /** POST, `posStatus` 0 or 1: whether the till is on. Each device goes by what it remembers itself. */
  tillMode: 'savePosStatus',

  /**
   * With the header `lastEpoch`, a push counts only while the server's row is no newer; else the
   * reply holds that row and `outdated`, for the device to join its changes to it and send again. After the server was put
   * back to an earlier copy, `wholeUpTo` in a row says up to which time nothing is missing in it of what was lost.
   */
  addSettings: 'settings/add',
  addNumbering: 'settings/add/transactionNoSetting',
  addOrganization: 'addOrganization',
  addStoreSettings: 'add/ecommSettings',
  pullSettings: 'settings/pull/settings',
  pullNumbering: 'settings/pull/transactionNoSetting',
  pullOrganization: 'pull/organization',
  pullStoreSettings: 'settings/pull/ecommSettings',

  /**
   * With the header `edits` set to "joined", a record counts only while the server's is no newer than the one that it
   * was made from (`serverUpdatedTime`). Else the server's comes back as `outdated`, for the device to join its edit to
   * it and send again. Of a kind that the server does not know yet the answer has no list.
   */
  add: 'add',
  /**
   * GET: whether there is anything new, at the least cost. The header `since` holds the mark that was heard before the
   * last complete fetch began.
   */
  news: 'pull/news',
  /**
   * POST, key lists by `entityId`: deletes; one that is unknown counts as deleted, and is remembered so. Beside them may
   * stand, under the same names, `times`: the moments of the deletions, from which the server knows a deletion that is
   * only sent once more; and `versions`: what each was deleted from (`serverUpdatedTime`). One that another device has
   * changed since stays, and is missing in the answer.
   */
  remove: 'delete',
  /** POST, watermarks: which keys changed since, and which were deleted. With `most`, only about so many at once. */
  changes: 'pull/changes',
  /** POST, one key list by `entityId`: the whole records. */
  records: 'pull/records',
  /** GET: when each kind last changed, by collection name, as text. */
  epochs: 'pull/epochs',
  /** POST, refused records by list name: for the people who mend them. */
  reportRefused: 'add/refused',
} as const;

export interface DeviceListEntry {
  /** Stands for the name that the server gave the device: that is a secret of the two. */
  uuid: string;
  /** 2 Android, 5 desktop, 6 a browser. */
  device_type: number;
  customDeviceNameByClient: string;
  device_market_name: string;
  device_nameby_user: string;
  device_model: string;
  device_brand: string;
  os_version: string;
  app_version: string;
  browser: string;
  operating_system: string;
  /** A moment. */
  lastActive: number;
}

export interface DeviceListReply extends Reply {
  deviceList: DeviceListEntry[];
  /** Those that were given up. */
  notMyDeviceList: string[];
  /** The one that asks. */
  currentUuid: string;
}

/** What the server alone decides about an online store; it stands in the organisation's record. */
export interface StoreSwitch {
  storeName: string;
  /** 1 while it is open to visitors. */
  enableDisableOnlineStoreApp: 0 | 1;
}

export interface StoreReply extends Reply {
  /** The links of all stores begin with it. */
  storeAddress: string;
  lockStoreName: 0 | 1;
  record: StoreSwitch;
}

/** Records travel in batches of this size. */
export const batch = 100;

export interface Reply {
  status: number;
  message?: string;
  /** Of the last change of these books. A device shows the last one that it has heard in a header of this name. */
  mark?: string;
}

export interface NewsReply extends Reply {
  /** Something may have changed that the device does not know: records, settings or pictures. */
  hasNews: boolean;
}

export type Headers = Readonly<Record<string, string>>;

/** What went wrong on the way: an HTTP error, or no answer that could be read (status 0). */
export interface HttpError {
  status: number;
  message: string;
  /** The body of the error's answer, when there was one. */
  error?: unknown;
}

/** A request that failed; callers test `status` in both cases. */
export interface HttpErrorResult {
  status: number;
  httpError: HttpError;
}

/** The server's own reply, with the fields that the caller expects in it, or a failure. */
export type Answer<Fields = object> =
  (Reply & Partial<Fields> & { httpError?: undefined }) | (HttpErrorResult & Partial<Fields>);

/** A record as the server keeps it, whole, since it replaces the local one. */
export interface ReturnedRecord {
  uniqueKey: string;
  serverUpdatedTime: number;
  /** 0 when accepted, else why not. */
  rejectedFor?: number;
  /** What was sent has not been stored: this has changed since the record that it was made from. */
  outdated?: boolean;
  [field: string]: unknown;
}

/** Why a record is refused. */
export const refusal = {
  accepted: 0,
  otherOrganisation: 1,
  noKey: 2,
  noProduct: 3,
  noClient: 4,
  noClientName: 5,
  noProductName: 6,
  tooLarge: 7,
} as const;

/**
 * Changed keys under the kinds' `id` names ("saleIds"), each list beside the times of its
 * changes under the same name in `times`, so that a device does not fetch what it just sent.
 * Deleted ones stand by `entityId` in `deletedIds`, and their times like the others.
 * Everything changed up to `serverTime` is in; it is the next watermark of every kind.
 */
export interface ChangedKeys extends Reply {
  serverTime: number;
  /** Something has changed after `serverTime`. */
  hasMore?: boolean;
  deletedIds: Record<string, string[]>;
  times: Record<string, number[]>;
  [ids: string]: unknown;
}

/**
 * Names and passwords travel in headers, which carry Latin letters only, and lose blanks at their ends. With this header
 * set to "percent", the values of the headers below are percent-encoded. What needs none of it travels as it is.
 */
export const headerEncoding = 'header-encoding';
const spokenHeaders = new Set(
  [
    'User-Name',
    'Password',
    'uniqueCode',
    'email',
    'newEmail',
    'currentPass',
    'newPass',
    'utm-tag',
    'uniqueKey',
    'imageName',
  ].map((name) => name.toLowerCase()),
);

/** Letters that every header carries as they are. */
const isPlain = (value: string): boolean => /^([!-~]([ -~]*[!-~])?)?$/.test(value);

export function encodeHeaders(headers: Readonly<Record<string, string>>): Record<string, string> {
  if (Object.values(headers).every(isPlain)) return { ...headers };
  const encoded = Object.entries(headers).map(([name, value]) => [
    name,
    spokenHeaders.has(name.toLowerCase()) ? encodeURIComponent(value) : value,
  ]);
  return { ...Object.fromEntries(encoded), [headerEncoding]: 'percent' };
}

/** Reads a header as `encodeHeaders` wrote it, or as an older device sent it: plainly. */
export function decodeHeader(headers: Readonly<Record<string, unknown>>, name: string): string {
  const value = String(headers[name.toLowerCase()] ?? '');
  if (headers[headerEncoding] !== 'percent' || !spokenHeaders.has(name.toLowerCase())) return value;
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}
