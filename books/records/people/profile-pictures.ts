import type { ReadableBooks } from '../office.ts';

/** The organisation's own pictures, and their keys, which are the same on every device. */
export const pictureKeys = {
  logo: 'logo-a3ed60b4-e6b7-4ee5-b98b-eb4aa753d516',
  signature: 'sign-ef4cdc2f-f6f9-42d8-850f-8eb6784ed49f',
  osLogo: 'online-store-logo-s8965465-e6b7-4ee5-b98b-eb4aa7kadjlfn',
} as const;

export type ProfilePicture = keyof typeof pictureKeys;
export const profilePictures = Object.keys(pictureKeys) as ProfilePicture[];

/** A picture as the text of an image, empty when there is none. */
export const pictureIn = (books: Pick<ReadableBooks, 'row'>, kind: ProfilePicture): string =>
  books.row('profileImages', pictureKeys[kind])?.['value'] ?? '';
