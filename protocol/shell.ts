/** What the window and the desktop shell say to each other, over one socket on this machine. */
import type { Reply } from './wire.ts';

/** The settings of this installation, as the interface reads them from `/config.json` when it starts. */
export interface AppConfig {
  buildType: 'DESKTOP' | 'WEB';
  /** Where Google's sign-in page stands; empty when this installation does not offer it. */
  googleOauthUrl: string;
  supportEmail: string;
  version: string;
  /** Whether forgotten passwords are chosen anew here: the server is on this machine and sends no mail. */
  choosesPasswords: boolean;
  /** What was chosen for this device alone, by name: its till mode, for example. */
  choices: Readonly<Record<string, string>>;
}

export const configPath = '/config.json';
export const socketPath = '/shell';
/** Under this name a page keeps what proves to the shell that it may ask: in the head of a request, or as a socket's protocol. */
export const keyName = 'run-key';

/** Why the server on this machine does not serve: the key of a text, with what it speaks of. */
export interface ServerTrouble {
  key: 'SERVER_DAMAGED' | 'SERVER_NEEDS_ROOM' | 'SERVER_FAILED';
  of: { folder: string; reason: string };
}

/** What device this is; requests to the server name it by them. */
export interface DeviceFacts {
  device_Id: string;
  type: string;
  version: string;
  hostname: string;
  manufacturer: string;
}

/**
 * "new": kept here, not yet on the server. "toDelete": removed here, still on the server.
 * "completed": the same on both sides. "deleted": gone.
 */
export type PictureStatus = 'new' | 'toDelete' | 'completed' | 'deleted';

export interface ProductPicture {
  orgId: string;
  status: PictureStatus;
  /** An address that the window can show and fetch; empty when only the server still has the picture. */
  path: string;
  /** The product's key, not its name. */
  productName: string;
  fileName: string;
}

/** A receipt's markup, which may carry its own styles, and the choices made for it. */
export interface ThermalPrintRequest {
  htmlContent: string;
  /** `thermalPrintSettings` 2 means a roll of 58 mm, anything else one of 80 mm. Without `printer` it is the usual one. */
  templateData: { thermalPrintSettings?: number | string; printer?: string; [field: string]: unknown };
}

/**
 * What became of a receipt: a paused printer keeps it until somebody starts that again; the chosen printer may be gone;
 * or there is none that prints without a question.
 */
export interface PrintedReceipt {
  state: 'printed' | 'paused' | 'gone' | 'none';
  printer: string;
}

/** The window asks, the shell answers. */
export interface ShellRequests {
  'download-image'(picture: { filePath: string; status: PictureStatus; key: string; orgId: string }): void;
  'upload-image'(picture: {
    base64String: string;
    status: PictureStatus;
    key: string;
    orgId: string;
    filename: string;
  }): void;
  /** Answers, and tells in `load-product-images`, the addresses of the product's picture. */
  'fetch-images'(product: { productName: string; orgId: string }): string[];
  'delete-image'(picture: { fileName: string; orgId: string; status: PictureStatus }): void;
  'modify-product-images-data'(picture: { key: string; status: PictureStatus; orgId: string }): void;
  /** One organisation's pictures become another's, whose server is still to get them. */
  'move-images'(organisations: { from: string; to: string }): void;
  /** The organisation leaves this device; its server keeps them. */
  'forget-images'(organisation: { orgId: string }): void;
  /** The list itself follows as the message `product-images-data`. */
  'get-all-product-images-data'(organisation: { orgId: string }): void;
  /** The list itself follows as the message `product-images-data-for-form`. */
  'get-all-product-images-data-for-form'(organisation: { orgId: string }): void;

  /** Both take `googleOauthUrl`; what comes of it follows as messages. */
  'attempt-google-authentication'(googleOauthUrl: string): void;
  'attempt-google-authentication-for-register'(googleOauthUrl: string): void;

  /** Where `choosesPasswords` says so. Whoever sits at this machine could change the server's files as well. */
  'choose-password'(chosen: { email: string; password: string }): Reply;

  /** The settings have it from then on; without a text it is taken back. */
  'keep-choice'(choice: { name: string; text: string | null }): void;

  'thermal-print'(receipt: ThermalPrintRequest): PrintedReceipt;
  /** The names of the printers of this machine, as far as it tells them. */
  printers(): string[];
  /** A whole page becomes a PDF, in Base64. Its CSS chooses the paper; its scripts do not run. */
  'page-to-pdf'(page: { html: string }): string;
}

/** The shell tells, the window listens. */
export interface ShellMessages {
  /** A window has opened. */
  'shell-started': null;
  /** Time to look whether the server has something new. */
  'sync-trigger': boolean;
  /** Nothing when all is well again. */
  'server-trouble': ServerTrouble | null;
  /** In one of the windows. */
  'choice-kept': { name: string; text: string | null };
  /** The first start of a newer version. */
  showWhatsNew: null;

  'load-product-images': string[];
  'product-images-data': ProductPicture[];
  'product-images-data-for-form': ProductPicture[];

  'google-sign-in-callback': { id_token?: string };
  'google-sign-in-failure': string;
  'google-sign-in-close-loader': boolean;
  'google-sign-in-callback-register': { id_token?: string };
  /** Carries the name of its request: the sign-up came to nothing. */
  'attempt-google-authentication-for-register': string;
  'google-sign-in-close-loader-register': boolean;
}

export type ShellChannel = keyof ShellRequests;
export type ShellMessageChannel = keyof ShellMessages;
