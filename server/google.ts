import { createRemoteJWKSet, errors, jwtVerify } from 'jose';
import { status } from '../protocol/wire.ts';
import { emailOf } from './accounts.ts';
import { Refusal } from './refusal.ts';
import type { Settings } from './settings.ts';

export interface GoogleUser {
  email: string;
  name: string;
}
export type VerifyGoogle = (identityToken: unknown) => Promise<GoogleUser>;

/** Faults of the way to the issuer, not of the token. */
const unreachable = ['ERR_JOSE_GENERIC', 'ERR_JWKS_TIMEOUT'];

/** Reads who somebody is from an identity token, never from what stands beside it. */
export function googleVerifier({ issuer, keysAddress, clientIds }: Settings['google']): VerifyGoogle {
  const keys = createRemoteJWKSet(new URL(keysAddress));
  return async (identityToken) => {
    if (!clientIds.length) throw new Refusal(501, 'Signing in with Google is not set up on this server.');
    try {
      const { payload } = await jwtVerify(String(identityToken), keys, {
        issuer: [issuer, issuer.replace(/^https:\/\//, '')],
        audience: clientIds,
        requiredClaims: ['exp', 'email'],
      });
      if (payload['email_verified'] === true) {
        const email = emailOf(payload['email']);
        return { email, name: String(payload['name'] ?? email) };
      }
    } catch (error) {
      if (!(error instanceof errors.JOSEError) || unreachable.includes(error.code)) {
        console.error(
          new Date().toISOString(),
          'The keys of the Google issuer cannot be read:',
          (error as Error).message,
        );
        throw new Refusal(503, 'Google cannot be reached at the moment. Please try again later.');
      }
    }
    throw new Refusal(status.googleRefused, 'Google did not confirm this sign-in.');
  };
}
