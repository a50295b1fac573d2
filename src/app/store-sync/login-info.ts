/** The server's record of a sign-in; this device keeps it while the user stays signed in. */
export interface LoginInfo {
  access_token: string;
  /** The name by which the server knows this device. */
  uuid?: string;
  registered_email: string;
  organization_name: string;
  /** False until the first steps have stored the organisation's settings and accounts. */
  isOnboardingCompleted?: boolean;
  registerSource?: number;
  user: {
    orgId: number;
    userId: number;
    email: string;
    userName: string;
    userType: number;
    emailVerificationFlag: number;
    emailVerificationParam?: string;
    createdTime: number;
    updatedTime: number;
    serverUpdatedTime: number;
  };
}

/** Accounts of the desktop and the web begin their books here; those of a phone are sent from there first. */
export const beginsHere = ({ registerSource, user }: LoginInfo): boolean => registerSource === 5 || user.userType === 3;

export const checkOnboarding = (login: LoginInfo): boolean => login.isOnboardingCompleted === false;
