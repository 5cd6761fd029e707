/*
 * Checks that `readText` lets the type decide before the declaration, falls back to UTF-8, and
 * reads a response and a blob alike.
 */
import { expect, test } from 'vitest';
import { readText } from './index.ts';

/**
 * Writes one byte for each character, which fits ISO-8859-1 as long as no code exceeds 255: "ö"
 * becomes the single byte 0xF6.
 */
const latin = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));

test.each([
  ['the type', latin('Käse für Ölmühlen'), 'text/plain; charset=ISO-8859-1', 'Käse für Ölmühlen'],
  ['the declaration', latin('<?xml version="1.0" encoding="ISO-8859-1"?><a>ö</a>'), 'text/xml', /ö/],
  [
    'the type before the declaration',
    new TextEncoder().encode('<?xml encoding="ISO-8859-1"?>ö'),
    'text/xml;charset=UTF-8',
    /ö$/,
  ],
  ['none, which is UTF-8', new TextEncoder().encode('Öl'), '', 'Öl'],
  ['one that no browser knows', new TextEncoder().encode('Öl'), 'text/plain; charset=EBCDIC-77', 'Öl'],
])('a text is read in the encoding of %s', async (_, bytes, type, expected) => {
  const headers = type ? { 'content-type': type } : undefined;
  expect(await readText(new Response(bytes, { headers }))).toMatch(expected);
  expect(await readText(new Blob([bytes], { type }))).toMatch(expected);
});
