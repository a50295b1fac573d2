import { Component, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { CompanyForm } from '../../../../books/core/settings/new-organisation.ts';
import { LeadsOn } from '../../core/look/leads-on.ts';
import { EntryField } from '../entry/entry-field.ts';
import { FirstSteps } from './first-steps.ts';

/** What stands at the top of every document. */
@Component({
  selector: 'app-company-step',
  hostDirectives: [LeadsOn],
  imports: [EntryField, TranslocoPipe],
  template: `
    @for (field of fields; track field.name) {
      <app-entry-field
        [class.leads]="!$last"
        [first]="$first"
        [name]="field.name"
        [autocomplete]="field.autocomplete"
        [label]="field.labelKey | transloco"
        [value]="steps.company()[field.name]"
        [(problem)]="steps.problem"
        (valueChange)="set(field.name, $event)"
      />
    }
  `,
  styleUrl: './steps.css',
  // With room for what may have to be said of a field.
  styles: `
    :host {
      gap: var(--s5);
    }
  `,
})
export class CompanyStep {
  protected readonly steps = inject(FirstSteps);
  protected readonly fields = [
    { name: 'org_name', labelKey: 'ORGANISATION_NAME', autocomplete: 'organization' },
    { name: 'contact_person_name', labelKey: 'CONTACT_PERSON', autocomplete: 'name' },
    { name: 'org_address_1', labelKey: 'ADDRESS', autocomplete: 'street-address' },
    { name: 'org_phone_no', labelKey: 'PHONE', autocomplete: 'tel' },
  ] as const;

  protected set(name: keyof CompanyForm, value: string): void {
    this.steps.company.update((company) => ({ ...company, [name]: value }));
  }
}
