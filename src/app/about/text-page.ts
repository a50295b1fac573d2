import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Installation } from '../core/services/installation.ts';

/** Each page has a title, and sections with a heading and a text. */
const pages = {
  about: {
    titleKey: 'ABOUT_US',
    sections: [
      ['ABOUT_PURPOSE', 'ABOUT_PURPOSE_TXT'],
      ['ABOUT_CONTACT', 'ABOUT_CONTACT_TXT'],
    ],
  },
  privacy: {
    titleKey: 'PRIVACY_POLICY',
    sections: [
      ['PRIVACY_HERE', 'PRIVACY_HERE_TXT'],
      ['PRIVACY_SERVER', 'PRIVACY_SERVER_TXT'],
      ['PRIVACY_OTHERS', 'PRIVACY_OTHERS_TXT'],
      ['PRIVACY_FEEDBACK', 'PRIVACY_FEEDBACK_TXT'],
      ['PRIVACY_DELETING', 'PRIVACY_DELETING_TXT'],
    ],
  },
  terms: {
    titleKey: 'TERMS_AND_CONDITIONS',
    sections: [
      ['TERMS_YOURS', 'TERMS_YOURS_TXT'],
      ['TERMS_CARE', 'TERMS_CARE_TXT'],
      ['TERMS_COPIES', 'TERMS_COPIES_TXT'],
      ['TERMS_LIMITS', 'TERMS_LIMITS_TXT'],
    ],
  },
} as const;

export type PageName = keyof typeof pages;

/** What Quirewell is, and what holds between it and those who use it. */
@Component({
  selector: 'app-text-page',
  imports: [RouterLink, TranslocoPipe],
  template: `
    <h1>{{ page().titleKey | transloco }}</h1>
    @for (section of page().sections; track section[0]) {
      <h2>{{ section[0] | transloco }}</h2>
      <p>{{ section[1] | transloco }}</p>
    }
    @if (name() === 'about' && address) {
      <p>
        <a [href]="'mailto:' + address">{{ address }}</a>
      </p>
    }
    @if (name() === 'terms') {
      <p>
        <a routerLink="/privacy-policy">{{ 'PRIVACY_POLICY' | transloco }}</a>
      </p>
    }
    <a class="btn" routerLink="/">{{ 'GO_BACK' | transloco }}</a>
  `,
  styleUrl: './text-page.css',
})
export class TextPage {
  readonly name = input.required<PageName>();
  protected readonly page = computed(() => pages[this.name()]);
  /** An installation that names nobody has only an example. */
  protected readonly address = inject(Installation).settings.supportEmail.replace(/.*\.example$/, '');
}
