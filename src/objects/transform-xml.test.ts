/*
 * Runs the same documents and sheets through both ways of transforming, the browser's processor
 * and the library, and expects the same results from each. Every test calls prepare itself, since
 * the processor is put back after each one.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { transformToXml, transformXml } from './transform-xml.ts';

/**
 * The note splits "]]>" over two CDATA sections, because that sequence would end a single one. It
 * reads as "a ]]> b".
 */
const order = `<?xml version="1.0"?>
  <Root>
    <Item><code>A</code><name><![CDATA[Tea & <b>milk</b>]]></name></Item>
    <Item><code>B</code><name>Café</name></Item>
    <Detail2><code>A</code><amount>9.5</amount><note><![CDATA[a ]]]]><![CDATA[> b]]></note></Detail2>
    <Detail2><code>B</code><amount>1234.5</amount><note/></Detail2>
  </Root>`;

/**
 * The key joins each Detail2 to the Item with the same code, and the numeric sort puts 1234.5
 * before 9.5, against the order of the document.
 */
const lines = `<?xml version="1.0" encoding="utf-8"?>
  <xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
    <xsl:output method="html" indent="no"/>
    <xsl:key name="items" match="Item" use="code"/>
    <xsl:template match="/">
      <ul>
        <xsl:for-each select="//Detail2">
          <xsl:sort select="amount" data-type="number" order="descending"/>
          <li>
            <b><xsl:value-of select="key('items', code)/name"/></b>
            <i><xsl:value-of select="format-number(amount, '#,##0.00')"/></i>
            <xsl:value-of select="note"/>
          </li>
        </xsl:for-each>
      </ul>
    </xsl:template>
  </xsl:stylesheet>`;

const { XSLTProcessor: own } = globalThis;
// Without this, the tests after a deletion would all run by the library.
afterEach(() => void (globalThis.XSLTProcessor = own));

// The property is deleted rather than set to undefined, because the code under test checks with
// "in", which would still find it.
describe.each([
  ['with the processor of the browser', () => {}],
  ['in a browser without one', () => Reflect.deleteProperty(globalThis, 'XSLTProcessor')],
])('%s', (_, prepare) => {
  test('keys, sorting, numbers and CDATA come out as the sheet says', async () => {
    prepare();
    expect(await transformXml(order, lines)).toBe(
      '<ul><li><b>Café</b><i>1,234.50</i></li>' +
        '<li><b>Tea &amp; &lt;b&gt;milk&lt;/b&gt;</b><i>9.50</i>a ]]&gt; b</li></ul>',
    );
  });

  // An HTML document would write the names in lower case, so Goods and allDay show that the result
  // was built and written as XML.
  test('another XML document keeps its letter case', async () => {
    prepare();
    const sheet = `<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
      <xsl:template match="/"><Goods><xsl:for-each select="//Item"><entry allDay="{name}"/></xsl:for-each></Goods></xsl:template>
    </xsl:stylesheet>`;
    expect(await transformToXml(order, sheet)).toContain('<Goods><entry allDay="Tea &amp; &lt;b&gt;milk');
  });

  // The two processors word their errors differently, so each pattern accepts either. The second
  // sheet is well-formed XML and fails only for not being a stylesheet.
  test.each([
    ['a broken document', '<Root>', lines, /XML|cannot be read/],
    ['what is no sheet', order, '<Root></Root>', /XML|XSLT/],
  ])('%s is refused', async (__, xml, styleSheet, reason) => {
    prepare();
    await expect(transformXml(xml, styleSheet)).rejects.toThrow(reason);
  });
});
