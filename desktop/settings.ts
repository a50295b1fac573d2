import { checkEnvironment } from '../protocol/environment.ts';
import { dataHome } from '../server/data-folder.ts';

/** Everything about an installation that can differ, each from an environment variable. */
export interface Settings {
  /** The first that is tried; when it is taken, the next free one serves. */
  port: number;
  /** Holds the books, the window's profile, and the shell's and the server's own files. */
  dataFolder: string;
  browser: string | null;
  /** A server elsewhere; without one the shell starts its own. */
  server: string | null;
  serverHost: string;
  serverPort: number;
  /** Whether the server that the shell starts can send mail. */
  hasMail: boolean;
  google: { clientId: string; clientSecret: string; signInPage: string; tokenAddress: string };
  geolocationUrl: string;
  supportEmail: string;
}

export function settingsFrom(environment: NodeJS.ProcessEnv): Settings {
  checkEnvironment(environment);
  const read = (name: string) => environment[`QUIREWELL_${name}`] || null;
  return {
    port: Number(read('PORT') ?? 4300),
    dataFolder: read('DATA') ?? dataHome(environment),
    browser: read('BROWSER'),
    server: read('SERVER')?.replace(/\/*$/, '/') ?? null,
    serverHost: read('SERVER_HOST') ?? '127.0.0.1',
    serverPort: Number(read('SERVER_PORT') ?? 4301),
    hasMail: read('SMTP') !== null,
    google: {
      clientId: read('GOOGLE_CLIENT_ID') ?? '',
      clientSecret: read('GOOGLE_CLIENT_SECRET') ?? '',
      signInPage: read('GOOGLE_SIGN_IN') ?? 'https://accounts.google.com/o/oauth2/v2/auth',
      tokenAddress: read('GOOGLE_TOKENS') ?? 'https://oauth2.googleapis.com/token',
    },
    geolocationUrl: read('GEOLOCATION') ?? '',
    supportEmail: read('SUPPORT_ADDRESS') ?? 'support@quirewell.example',
  };
}
