import type { LoginInfo } from '../../protocol/books.ts';

export type { LoginInfo };

/** Accounts of the desktop and the web begin their books here; those of a phone are sent from there first. */
export const beginsHere = ({ registerSource, user }: LoginInfo): boolean => registerSource === 5 || user.userType === 3;

export const checkOnboarding = (login: LoginInfo): boolean => login.isOnboardingCompleted === false;
