/*
 * Checks the text taken from Word files on small archives built in memory, so that each case shows
 * the XML it depends on. One test compares the lines of a mixed document; the other expects the
 * same refusal for each damaged archive.
 */
import { expect, test } from 'vitest';
import { textoDeDocx } from './docx.ts';
import { crearZip } from './planilla/zip.ts';

const documento = (cuerpo: string) =>
  `<?xml version="1.0" encoding="UTF-8"?>\r\n<w:document><w:body>${cuerpo}</w:body></w:document>`;
const parrafo = (texto: string) => `<w:p><w:r><w:t xml:space="preserve">${texto}</w:t></w:r></w:p>`;
/**
 * Its w:tab carries attributes, so it must add no tab to the text.
 */
const conParada = (parrafo: string) =>
  parrafo.replace('<w:p>', '<w:p><w:pPr><w:tabs><w:tab w:val="left" w:pos="720"/></w:tabs></w:pPr>');
const fila = (...celdas: string[]) => `<w:tr>${celdas.map((c) => `<w:tc>${c}</w:tc>`).join('')}</w:tr>`;
const docx = (cuerpo: string, nombre = 'word/document.xml') =>
  crearZip([
    ['[Content_Types].xml', ['<Types/>']],
    [nombre, [documento(cuerpo)]],
  ]);

// Entities are decoded once, so &amp;lt; ends as &lt;. The two paragraphs of the first cell join
// with a space, the empty cell still gives its tab, and the tab after the last cell is trimmed:
// "Yerba 1 kg", two tabs, "12".
test('a document gives its lines, and each row of a table stays on one', async () => {
  const word = await docx(`
    ${parrafo('  Pedido de Muñoz &amp; Hijos &amp;lt;sic&gt; ')}<w:p/>
    <w:p><w:r><w:drawing><wp:posOffset>114300</wp:posOffset></w:drawing><w:t>Fecha:</w:t><w:tab/>
      <w:t>5 de mayo</w:t><w:br/><w:t>Urgente</w:t><w:delText>mentira</w:delText></w:r></w:p>
    <w:tbl>${fila(parrafo('Yerba') + conParada(parrafo('1 kg')), parrafo(''), parrafo('12'))}
    ${fila(parrafo('Azúcar'), parrafo('A-1'), parrafo('3'))}</w:tbl>`);
  expect((await textoDeDocx(word)).split('\n')).toEqual([
    'Pedido de Muñoz & Hijos &lt;sic>',
    'Fecha:\t5 de mayo',
    'Urgente',
    'Yerba 1 kg\t\t12',
    'Azúcar\tA-1\t3',
  ]);
});

test('a file that is no Word document, or a damaged one, is refused', async () => {
  const sano = await docx(parrafo('Hola'.repeat(100)));
  const sinDocumento = await docx(parrafo('Hola'), 'word/otro.xml');
  // The directory's entry of the document points beyond the end of the file.
  const desviado = Buffer.from(sano);
  // Byte 42 of a directory entry holds the offset of the local header. The document is the
  // archive's last entry, so the last signature is its own.
  desviado.writeUInt32LE(0xfffffff0, desviado.lastIndexOf('PK\x01\x02', undefined, 'latin1') + 42);
  const roto = Buffer.from(sano);
  // The name takes 17 bytes and is first found in the local header, so the damage falls after it
  // and the directory stays whole.
  roto.fill(0xff, roto.indexOf('word/document.xml') + 20, roto.indexOf('word/document.xml') + 30);
  for (const bytes of [Buffer.from('PK'), sano.subarray(0, -30), sinDocumento, desviado, roto]) {
    await expect(textoDeDocx(bytes)).rejects.toThrow('No pudimos abrir ese Word.');
  }
});
