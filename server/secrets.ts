import { argon2, hash, randomBytes, timingSafeEqual, type Argon2Parameters } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify(argon2) as (algorithm: 'argon2id', parameters: Argon2Parameters) => Promise<Buffer>;
const cost = { parallelism: 1, tagLength: 32, memory: 19_456, passes: 2 };

/** The cost stands beside the hash, so that it can be raised later without locking anyone out. */
export async function hashPassword(password: string): Promise<string> {
  const nonce = randomBytes(16);
  const tag = await derive('argon2id', { message: password, nonce, ...cost });
  return [cost.memory, cost.passes, nonce.toString('base64url'), tag.toString('base64url')].join('$');
}

/** Takes as long without a stored hash as with one, so that the time does not tell who has an account. */
export async function isPassword(password: string, stored: string | null): Promise<boolean> {
  const [memory, passes, nonce, tag] = (stored ?? (await nobody)).split('$');
  const expected = Buffer.from(tag, 'base64url');
  const given = await derive('argon2id', {
    ...cost,
    message: password,
    nonce: Buffer.from(nonce, 'base64url'),
    memory: Number(memory),
    passes: Number(passes),
  });
  return timingSafeEqual(given, expected) && stored !== null;
}
const nobody = hashPassword(randomBytes(16).toString('hex'));

export const newSecret = (): string => randomBytes(32).toString('base64url');

/** Six characters to read off one screen and type on another, without those that look alike. */
export const newCode = (): string =>
  [...randomBytes(6)].map((byte) => 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'[byte % 32]).join('');

/** Secrets are kept only like this; they are random, so a plain hash is enough. */
export const fingerprint = (secret: string): string => hash('sha256', secret, 'base64url');
