import { Injectable } from '@angular/core';
import { AppDateAdapter } from '../../../core/date-adapter.ts';

/** Writes dates into the order editor's fields with a year of two digits, and reads them as all fields do. */
@Injectable()
export class EditorDateAdapter extends AppDateAdapter {
  override format(date: Date, displayFormat: object | string): string {
    const text = super.format(date, displayFormat);
    return displayFormat === 'input' ? text.replace(/\/\d\d(\d+)$/, '/$1') : text;
  }
}
