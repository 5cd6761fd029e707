import { Pipe, type PipeTransform } from '@angular/core';
import { readFigure } from '../../engine/rows.ts';

const units: [least: number, name: string][] = [
  [10_000_000, 'Cr'],
  [100_000, 'Lac'],
  [1000, 'K'],
];

/** "₹ 2.50 Lac" for 250,000; nothing for a missing amount and the number 0. */
export function formatCurrency(amount: unknown): string {
  if (!amount) return '';
  const figure = readFigure(amount);
  const unit = units.find(([least]) => figure >= least);
  return `₹ ${unit ? `${(figure / unit[0]).toFixed(2)} ${unit[1]}` : String(amount)}`;
}

@Pipe({ name: 'currencyformat' })
export class CurrencyFormatPipe implements PipeTransform {
  transform = formatCurrency;
}
