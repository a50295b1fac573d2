/** What sign-ups and sign-ins send about the account itself. */

/** What Google tells of an account: the identity token, and in the web its address and name. */
export interface GoogleUser {
  idToken: string;
  email?: string;
  name?: string;
}

export interface SignUpForm {
  orgname: string;
  email: string;
  password: string;
}

/** Filled in by the server. */
const unknown = {
  createdTime: 0,
  delFlag: 0,
  orgId: 0,
  status: 0,
  updatedTime: 0,
  userId: 0,
  contactPersonName: '',
  emailVerificationFlag: 0,
};

const deviceInfo = (organisation: string, country: string) => ({
  os_version: '',
  app_version: 0,
  contact_person: '',
  country_code: country,
  email: '',
  google_accounts: '',
  language: 'English',
  timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  organization_company: organisation,
});

export const getRegistrationDetails = ({ orgname, email, password }: SignUpForm, country: string) => ({
  user: { ...unknown, email, pass: password, userName: orgname, userType: 5, isOnboardingCompleted: false },
  device_info: deviceInfo(orgname, country),
});

/** For a sign-up; a sign-in has no organisation to name. */
export const getSocialLoginDetails = ({ idToken, email, name }: GoogleUser, organisation = '', country = 'US') => ({
  access_token: idToken,
  provider: 'google',
  user: { ...unknown, email, pass: '', userName: name, userType: organisation ? 5 : 0 },
  device_info: deviceInfo(organisation, country),
});
