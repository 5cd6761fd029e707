import { Injectable } from '@angular/core';
import { pageStore } from '../../../../base/index.ts';

type StoredRecord = Record<string, unknown>;

function readRecord(key: string): StoredRecord | null {
  const text = pageStore().getItem(key) ?? '';
  if (!text.trim()) return null;
  try {
    return JSON.parse(text) as StoredRecord | null;
  } catch {
    // A text that is no JSON is replaced by the next value.
    return null;
  }
}

/** Fields of records that web storage holds as JSON, each by a path: "CUSTOMER_INFO~HISTORY". */
@Injectable({ providedIn: 'root' })
export class StoragePathService {
  /** Reads a field: an empty text if there is no record, undefined if the record lacks the field. */
  getItem(path: string): unknown {
    const [key = '', field = ''] = path.split('~');
    const record = readRecord(key);
    return record ? record[field] : '';
  }

  setItem(path: string, value: unknown): void {
    const [key = '', field = ''] = path.split('~');
    pageStore().setItem(key, JSON.stringify({ ...readRecord(key), [field]: value }));
  }
}
