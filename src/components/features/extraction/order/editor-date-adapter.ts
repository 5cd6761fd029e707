import { Injectable } from '@angular/core';
import { AppDateAdapter } from '../../../core/date-adapter.ts';

/** Writes dates in the order editor's fields with a two-digit year. Entered dates are read as in all fields. */
@Injectable()
export class EditorDateAdapter extends AppDateAdapter {
  override format(date: Date, displayFormat: object | string): string {
    const text = super.format(date, displayFormat);
    return displayFormat === 'input' ? text.replace(/\/\d\d(\d+)$/, '/$1') : text;
  }
}
