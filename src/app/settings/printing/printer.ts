import type { Chosen, ChosenParts } from '../../../../books/core/settings/chosen.ts';
import type { SettingsScreen } from '../frame/screen.ts';
import { ReceiptPrinterField } from './receipt-printer-field.ts';

const roll = 2;
const isOnRoll = ({ printing }: Chosen) => printing.printSetting >= roll;
const withWidth = (width: number): ChosenParts => ({ printing: { printSetting: width, thermalPrinterType: width } });

/** On what documents are printed: a sheet or a roll; or it is asked each time. */
export const printerSettings: SettingsScreen = {
  titleKey: 'PRINTER_SETTINGS',
  hintKey: 'CHOOSE_BETW_NORMAL_THERMAL_PRINTER',
  parts: [
    {
      fields: [
        {
          name: 'printing.printSetting',
          labelKey: 'INVOICE_PRINTER_SETTING',
          wordKeys: ['FIND_PRINTER'],
          as: 'radio',
          choices: [
            { value: 1, labelKey: 'NORMAL_PRINTER' },
            { value: roll, labelKey: 'THERMAL_PRINTER', noteKey: 'BETA' },
            { value: 0, labelKey: 'ALWAYS_ASK' },
          ],
          read: ({ printing }) => Math.min(printing.printSetting, roll),
          // Whoever had chosen a width comes back to it.
          change: ({ printing }, value: number) =>
            value === roll ? withWidth(printing.thermalPrinterType) : { printing: { printSetting: value } },
        },
      ],
    },
    {
      titleKey: 'THERMAL_PRINTER',
      isShown: isOnRoll,
      fields: [
        {
          name: 'printing.thermalPrinterType',
          labelKey: 'PAPER_WIDTH',
          as: 'radio',
          choices: [
            { value: 2, label: '58 mm' },
            { value: 3, label: '80 mm' },
          ],
          // Whoever came to the layout of receipts by another width has stored that one.
          read: ({ printing }) => printing.printSetting,
          change: (_, width: number) => withWidth(width),
        },
        {
          name: 'receipt-printer',
          labelKey: 'RECEIPT_PRINTER',
          wordKeys: ['FIND_RECEIPT'],
          component: ReceiptPrinterField,
        },
      ],
    },
  ],
};
