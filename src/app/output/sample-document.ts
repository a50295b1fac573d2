import { numberIn } from '../../../books/core/settings/numbering.ts';
import type { PrintedForm, PrintedParty } from './printed-form.ts';

const taxes = ['AccountsEntity_sample_tax_one', 'AccountsEntity_sample_tax_two'];
const customer = 'ClientEntity_sample';

const tax = (place: number, percentage: number, calculateTax: number, taxInclExcl: number) => ({
  uniqueKeyTaxAccountEntry: taxes[place],
  percentage,
  calculateTax,
  taxInclExcl,
});

/** A sale that has something to show in every row of a template; the settings draw it, numbered like the next sales. */
export const getDefaultTemplateObj = (text: (key: string) => string, prefix: unknown = 'INV-'): PrintedForm => ({
  exportType: 'INVOICE',
  requestFrom: 'SETTINGS',
  transactionNo: numberIn('sale', prefix, 21),
  uniqueKey: 'SaleEntity_sample',
  uniqueKeySales: 'SaleEntity_sample',
  uniqueKeyFKClient: customer,
  createDate: 1735689600000,
  dueDate: null,
  dueDateFlag: 3,
  amount: 1287656.25,
  balance: 1187656.25,
  productAmount: 720,
  saleProductList: [
    {
      productName: text('SAMPLE_PRODUCT'),
      productCode: 'LT-14',
      unit: text('SAMPLE_UNIT'),
      description: text('SAMPLE_PRODUCT_NOTE'),
      qty: 10,
      rate: 100000,
      discountFlag: 0,
      discountPercentage: 10,
      discountAmount: 100000,
      appliedTax: JSON.stringify([tax(0, 2.5, 21951.22, 1), tax(1, 2.5, 22500, 0)]),
      total: 922500,
    },
    {
      productName: text('SAMPLE_OTHER_PRODUCT'),
      productCode: 'DC-01',
      unit: text('SAMPLE_UNIT'),
      description: ' ',
      qty: 5,
      rate: 75000,
      discountFlag: 0,
      discountPercentage: 5,
      discountAmount: 18750,
      appliedTax: JSON.stringify([tax(1, 2.5, 8906.25, 0)]),
      total: 365156.25,
    },
  ],
  taxList: [tax(0, 5, 61316.96, 1)],
  discountEntity: null,
  otherChargeList: [],
  roundOffEntity: null,
  headerInvoice: text('HEADER_MSG'),
  footerInvoice: text('FOOTER_MSG'),
  termsAndConditions: JSON.stringify([text('SAMPLE_TERMS')]),
  userCustomFields: '[]',
});

/** The customer of the sample. */
export const getDefaultClientInfo = (): PrintedParty => ({
  uniqueKeyClient: customer,
  clientType: 1,
  orgName: 'Asha Lindqvist',
  contactPersonName: 'Asha Lindqvist',
  address: '3 Quay Street, Gothenburg',
  shippingAddress: 'Studio 2, 9 Dock Lane, Gothenburg',
  email: 'asha@lindqvist.example',
  number: '0311234567',
  businessId: 'SE1234567',
});
