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
  if (!unit) return `₹ ${String(amount)}`;
  const [size, name] = unit;
  // Halves are rounded up: 24.615 has no exact binary form, and `toFixed` alone would make it 24.61.
  return `₹ ${(Math.round((figure * 100) / size) / 100).toFixed(2)} ${name}`;
}

@Pipe({ name: 'currencyformat' })
export class CurrencyFormatPipe implements PipeTransform {
  transform = formatCurrency;
}
