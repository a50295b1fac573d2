import { join } from 'node:path';
import type { ShellMessageChannel, ShellMessages } from '../protocol/shell.ts';
import { status } from '../protocol/wire.ts';
import { Refusal } from '../server/refusal.ts';
import { settingsFrom } from '../server/settings.ts';
import type { Page, Services } from './bridge.ts';
import type { Device } from './device.ts';
import { signInWithGoogle } from './google.ts';
import type { Paper } from './paper.ts';
import type { Pictures } from './pictures.ts';
import { printerNames } from './printers.ts';
import type { Settings } from './settings.ts';

const signInTime = 10 * 60_000;

type ChannelFor<T> = { [C in ShellMessageChannel]: ShellMessages[C] extends T ? C : never }[ShellMessageChannel];
interface SignInChannels {
  result: ChannelFor<{ id_token?: string }>;
  failure: ChannelFor<string>;
  end: ChannelFor<boolean>;
}

const login: SignInChannels = {
  result: 'google-sign-in-callback',
  failure: 'google-sign-in-failure',
  end: 'google-sign-in-close-loader',
};
const register: SignInChannels = {
  result: 'google-sign-in-callback-register',
  failure: 'attempt-google-authentication-for-register',
  end: 'google-sign-in-close-loader-register',
};

/** What the shell does for its pages, request by request. */
export function shellServices(
  { google, dataFolder }: Settings,
  device: Device,
  pictures: Pictures,
  paper: Paper,
): Services {
  let attempt = new AbortController();

  /** A second attempt means that the first was abandoned; nobody hears of that one any more. */
  async function signIn(signInPage: string, page: Page, channels: SignInChannels): Promise<void> {
    attempt.abort();
    const { signal } = (attempt = new AbortController());
    try {
      if (!google.clientId || signInPage !== google.signInPage) throw new Error('Google sign-in is not set up.');
      const id_token = await signInWithGoogle(google, AbortSignal.any([signal, AbortSignal.timeout(signInTime)]));
      page.tell(channels.result, { id_token });
    } catch (error) {
      if (signal.aborted) return;
      page.tell(channels.failure, (error as Error).message);
    }
    page.tell(channels.end, true);
  }

  return {
    'download-image': ({ orgId, key, filePath, status }) => pictures.download(orgId, key, filePath, status),
    'upload-image': ({ orgId, key, base64String, status, filename }) =>
      pictures.store(orgId, key, base64String, status, filename),
    'fetch-images': ({ orgId, productName }, page) => {
      const found = pictures.of(orgId, productName);
      page.tell('load-product-images', found);
      return found;
    },
    'delete-image': ({ orgId, fileName, status }) => pictures.remove(orgId, fileName, status),
    'modify-product-images-data': ({ orgId, key, status }) => pictures.mark(orgId, key, status),
    'move-images': ({ from, to }) => pictures.move(from, to),
    'forget-images': ({ orgId }) => pictures.forget(orgId),
    'get-all-product-images-data': ({ orgId }, page) => page.tell('product-images-data', pictures.list(orgId)),
    'get-all-product-images-data-for-form': ({ orgId }, page) =>
      page.tell('product-images-data-for-form', pictures.list(orgId)),

    'attempt-google-authentication': (signInPage, page) => signIn(signInPage, page, login),
    'attempt-google-authentication-for-register': (signInPage, page) => signIn(signInPage, page, register),

    async 'choose-password'({ email, password }) {
      const { choosePassword } = await import('../server/password.ts');
      try {
        await choosePassword({ ...settingsFrom(process.env), dataFolder: join(dataFolder, 'server') }, email, password);
        return { status: status.done };
      } catch (error) {
        if (error instanceof Refusal) return { status: error.status, message: error.message };
        throw error;
      }
    },

    'keep-choice': (choice) => device.choose(choice),

    'thermal-print': (receipt) => paper.printReceipt(receipt),
    printers: async () => (await printerNames()) ?? [],
    'page-to-pdf': async ({ html }) => (await paper.pdfOf(html)).toString('base64'),
  };
}
