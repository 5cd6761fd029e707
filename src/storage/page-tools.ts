import { checkNull, isPersistent, messageOf, plainAlert, VeltoGlobal } from '../base/index.ts';
import { NativeFailure, nativeShell } from '../bridges/index.ts';
import { save } from './web-storage.ts';

type Callback = ((value: string) => void) | undefined;

function withWebStorage<T>(use: () => T, fallback: T): T {
  if (isPersistent()) return use();
  plainAlert('Sorry, your browser does not support Web Storage...');
  return fallback;
}

const inputOf = (id: string) => document.getElementById(id) as HTMLInputElement | null;
const getValueById = (id: string): string => inputOf(id)?.value || '0.0';

/** Fills the value of an order line: quantity times landing rate. */
function evalQuantity(quantityId: string): void {
  const fieldOf = (name: string) => quantityId.replace('quantity', name);
  const [quantity, rate] = [Number(getValueById(quantityId)), Number(getValueById(fieldOf('landing_rate')))];
  const value = quantity * rate;
  console.log(quantity, rate, value);
  const field = inputOf(fieldOf('value'));
  if (field) field.value = Number.isNaN(value) ? '0.0' : value.toFixed(1);
}

/** Milliseconds of a day. */
const day = 24 * 60 * 60 * 1000;
/** Details of the user that one page script sets and others read. */
let userInfo: Record<string, string> = {};

export function convertToBase64(blob: Blob, done: Callback, failure?: Callback): void {
  const reader = new FileReader();
  // The reader of a shell's file service has no `addEventListener`.
  reader.onload = () => done?.(String(reader.result));
  reader.onerror = () => failure?.(messageOf(reader.error));
  reader.readAsDataURL(blob);
}

function fileupload(success: Callback, failure: Callback): void {
  const file = inputOf('fileInput')?.files?.[0];
  if (!file) failure?.('No file is chosen.');
  else if (file.type.includes('image')) convertToBase64(file, success, failure);
  else plainAlert('File format is not supported!');
}

/** Pages name files by their full address; the file service expects a path in the app's folder. */
function pathOf(...parts: string[]): string {
  const address = parts.map((part) => part.replace(/\/+$/, '')).join('/');
  const folder = VeltoGlobal.getInstance().localFilesFolder;
  return address.startsWith(folder) ? address.slice(folder.length) : address;
}

/** Failure code that pages get for a file that does not exist. */
const notFound = '1';

const reportTo = (failure: Callback) => (error: unknown) => {
  console.log(error);
  failure?.(error instanceof NativeFailure ? String(error.reason) : messageOf(error));
};

/** Small helpers for page scripts and pages of the server. */
export const pageTools = {
  getValueById,
  evalQuantity,
  getItem: (key: string) => withWebStorage(() => localStorage.getItem(key), ''),
  setItem: (key: string, value: string) => withWebStorage(() => save(key, value), undefined),
  checkNull,
  inDays: (from: Date, to: Date) => Math.trunc((to.getTime() - from.getTime()) / day),
  setUserInfo: (json: string) => void (userInfo = JSON.parse(json) ?? {}),
  getUserInfo: (field: string) => userInfo[field] ?? '',

  writeFile: (directory: string, name: string, contents: string, success: Callback, failure: Callback) =>
    void nativeShell.files
      .write(pathOf(directory, name), contents)
      .then(() => success?.('write successfully'), reportTo(failure)),
  readFile: (address: string, success: Callback, failure: Callback) =>
    void nativeShell.files
      .read(pathOf(address))
      .then((file) => file?.text())
      .then((text) => (text === undefined ? failure?.(notFound) : success?.(text)), reportTo(failure)),
  fileupload,
};
