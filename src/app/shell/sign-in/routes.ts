import { inject } from '@angular/core';
import { type CanActivateFn, type CanMatchFn, Router, type Routes } from '@angular/router';
import { AuthService } from '../../core/books/auth.ts';
import { Installation } from '../../core/services/installation.ts';

/** After a sign-up: there is a login, but no books yet. */
const hasSignedUp: CanActivateFn = () => inject(AuthService).isLoggedIn() || inject(Router).parseUrl('/home/login');

/** Whoever sits at the server needs no mail to prove it. */
const isAtServer: CanMatchFn = () => inject(Installation).settings.choosesPasswords;

const register = () => import('../../onboarding/sign-up/register.ts').then((file) => file.RegisterComponent);
const mailRequest = () => import('../../onboarding/entry/mail-request.ts').then((file) => file.MailRequestComponent);

/** Pages that carry the sign-up, each for visitors who came for something else. */
const landingPages: Routes = ['accounting', 'inventory', 'bookkeeping', 'payments', 'tax-billing', 'features'].map(
  (subject) => {
    const headingKey = `LANDING_${subject.replace('-', '_').toUpperCase()}`;
    return {
      path: `landing-${subject}`,
      loadComponent: register,
      data: { headingKey, introKey: `${headingKey}_TEXT` },
    };
  },
);

/** The pages before sign-in; they stand in the public layout. */
export const signInRoutes: Routes = [
  {
    path: 'home',
    children: [
      {
        path: '',
        pathMatch: 'full',
        title: 'Home - Quirewell',
        loadComponent: () => import('../../onboarding/sign-in/home.ts').then((file) => file.HomeComponent),
      },
      {
        path: 'login',
        title: 'Login - Quirewell',
        loadComponent: () => import('../../onboarding/sign-in/login.ts').then((file) => file.LoginComponent),
      },
      {
        path: 'forgot-password',
        title: 'Forgot Password - Quirewell',
        canMatch: [isAtServer],
        loadComponent: () =>
          import('../../onboarding/sign-in/choose-password.ts').then((file) => file.ChoosePasswordComponent),
      },
      {
        path: 'forgot-password',
        title: 'Forgot Password - Quirewell',
        data: { mail: 'password' },
        loadComponent: mailRequest,
      },
      {
        path: 'switch-user',
        title: 'Switch User - Quirewell',
        loadComponent: () => import('../../onboarding/sign-in/switch-user.ts').then((file) => file.SwitchUserComponent),
      },
      {
        path: 'register',
        title: 'Register - Quirewell',
        data: { headingKey: 'REGISTER_HEADING', introKey: 'REGISTER_INTRO' },
        loadComponent: register,
      },
      {
        path: 'register/verify-email',
        loadComponent: () =>
          import('../../onboarding/sign-up/verify-email.ts').then((file) => file.VerifyEmailComponent),
      },
      { path: 'register/send-verify-email', data: { mail: 'verification' }, loadComponent: mailRequest },
    ],
  },
  {
    path: 'codelogin',
    title: 'Login - Quirewell',
    loadComponent: () =>
      import('../../onboarding/sign-in/login-with-code.ts').then((file) => file.LoginWithCodeComponent),
  },
  {
    path: 'registration-success',
    canActivate: [hasSignedUp],
    loadComponent: () =>
      import('../../onboarding/sign-up/registration-success.ts').then(
        (file) => file.RegistrationSuccessMessageComponent,
      ),
  },
  ...landingPages,
];

/** The first steps of a new organisation have the whole window. */
export const onboardingRoutes: Routes = [
  {
    path: 'onboarding',
    title: 'Onboarding - Quirewell',
    canActivate: [hasSignedUp],
    loadComponent: () => import('../../onboarding/first-steps/onboarding.ts').then((file) => file.OnboardingComponent),
  },
];
