/*
 * Runs the preview builder end to end: each test zips a few hand-written XML parts in memory,
 * passes them on under a file name whose extension picks the parser, and compares the lines of
 * plain text that come back. The last two tests turn to refusals and to processor time. No sample
 * files are read, so whatever a case depends on stands in the case itself.
 */
import assert from 'node:assert/strict';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import { ZipFile } from 'yazl';
import { buildDocumentPreview } from './document-preview.ts';

const MIB = 1024 * 1024;

/**
 * Flattens each section to its title followed by its lines, so that an expectation reads as one
 * array per section.
 */
async function preview(name: string, parts: Record<string, string>) {
  const zip = new ZipFile();
  for (const [path, text] of Object.entries(parts)) zip.addBuffer(Buffer.from(text), path);
  zip.end();
  const { sections } = await buildDocumentPreview({ name, buffer: await buffer(zip.outputStream) });
  return sections.map(({ title, lines }) => [title, ...lines]);
}

test('a document gives its paragraphs, never markup', async () => {
  // In the first paragraph the runs are trimmed and joined with one blank, and `&nbsp;` stays
  // because XML doesn't define it. After it, the self-closing `w:p` has no text and is dropped,
  // `w:pPr` must not pass for `w:p`, and `w:tab` and `w:tbl` must not pass for `w:t`.
  const xml =
    '<w:p><w:r><w:t xml:space="preserve"> One </w:t></w:r><w:r><w:t>&lt;two&gt; &#233;&#x1F680; &nbsp;</w:t></w:r></w:p>' +
    '<w:p w:id="1"/><w:pPr/><w:p><w:tab/><w:t/><w:tbl>no</w:tbl><w:t>three</w:t></w:p>';
  assert.deepEqual(await preview('a/Plan.DOCX', { 'word/document.xml': xml }), [
    ['Document', 'One <two> é🚀 &nbsp;', 'three'],
  ]);
});

test('slides come in the order of their numbers', async () => {
  const slide = (...runs: string[]) => runs.map((run) => `<a:t>${run}</a:t>`).join('');
  // Titles count positions, not file numbers: parts 2, 3 and 10 become slides 1, 2 and 3. The
  // `.rels` part doesn't fit the name pattern and gives no section.
  const sections = await preview('deck.pptx', {
    'ppt/slides/slide10.xml': slide('last'),
    'ppt/slides/slide2.xml': slide('first', 'line'),
    'ppt/slides/_rels/slide2.xml.rels': '',
    'ppt/slides/slide3.xml': '',
  });
  assert.deepEqual(sections, [
    ['Slide 1', 'first', 'line'],
    ['Slide 2', 'No readable text found.'],
    ['Slide 3', 'last'],
  ]);
});

test('a workbook gives the rows of its sheets, and a broken sheet is empty', async () => {
  // Sheet C is left out because `r9` has no relationship, and the nameless sheet is called by its
  // position. In the first sheet, index 1 gives `Total sales`, the empty `<v>` must not fall back
  // to string 0, and index 7 is past the end, which leaves its row empty.
  const sections = await preview('book.xlsx', {
    'xl/sharedStrings.xml':
      '<si><t>Name</t></si><si><r><t xml:space="preserve">Total </t></r><r><t>sales</t></r></si>',
    'xl/workbook.xml':
      '<sheets><sheet name="A &amp; B" r:id="r1"/><sheet r:id="r2"/><sheet name="C" r:id="r9"/></sheets>',
    'xl/_rels/workbook.xml.rels':
      '<Relationship Id="r1" Target="/xl/worksheets/one.xml"/>' +
      '<Relationship Target="worksheets/huge.xml" Id="r2"/>',
    'xl/worksheets/one.xml':
      '<cols><col/></cols><row r="1"/><row r="2"><c s="1"/><c t="s"><v>1</v></c><c t="s"><v></v></c><c><f>1+1</f><v>2</v></c></row>' +
      '<row><c t="s"><v>7</v></c></row><row><c t="inlineStr"><is><t>in</t><t>line</t></is></c></row>',
    'xl/worksheets/huge.xml': ' '.repeat(6 * MIB),
  });
  assert.deepEqual(sections, [
    ['A & B', 'Total sales | 2', 'inline'],
    ['Sheet 2', 'No readable cell values found.'],
  ]);
});

test('what is too large, undeclared or no office document is refused', async () => {
  const declaration = '<?xml version="1.0"?><!doctype x [<!ENTITY a "b">]>';
  // Just under the 5 MiB allowed for one part. Eleven of them come to 53.9 MiB, over the 50 MiB
  // allowed for all parts together.
  const big = ' '.repeat(4.9 * MIB);
  const media = Object.fromEntries(Array.from({ length: 11 }, (_, i) => [`media/${i}`, big]));
  const cases: [string, Record<string, string>, object][] = [
    ['a.docx', { 'word/document.xml': declaration }, { statusCode: 415 }],
    ['a.docx', {}, { message: 'missing word/document.xml' }],
    ['a.pptx', { 'ppt/slides/slide1.xml': ' '.repeat(6 * MIB) }, { statusCode: 413 }],
    ['a.docx', media, { message: 'document too large to preview', statusCode: 413 }],
    ['a.doc', {}, { message: 'unsupported preview type', statusCode: 415 }],
  ];
  for (const [name, parts, error] of cases) await assert.rejects(preview(name, parts), error);
  for (const name of ['a.pdf', 'a.xlsx']) {
    // Over the 10 MiB input limit. The size is checked before the bytes are parsed, so the answer
    // is 413 although zeros are neither a PDF nor a ZIP.
    const file = { name, buffer: Buffer.alloc(11 * MIB) };
    await assert.rejects(buildDocumentPreview(file), { statusCode: 413 });
  }
});

test('hostile markup costs no more than its length', async () => {
  // Stays below the limit for one part, so that the parsers really have to work through the text.
  const fill = (piece: string) => piece.repeat((4.9 * MIB) / piece.length);
  // Every row names the same string of about 4.9 MiB. Ten rows fit into the budget of 50 MiB and
  // the eleventh exceeds it, so this case ends in a 413.
  const workbook = {
    'xl/worksheets/sheet1.xml': fill('<row><c t="s"><v>0</v></c></row>'),
    'xl/sharedStrings.xml': `<si><t>${fill('long')}</t></si>`,
  };
  const cases: [string, Record<string, string>][] = [
    ['a.docx', { 'word/document.xml': fill('<w:p>') }],
    ['a.docx', { 'word/document.xml': fill('<w:t ') }],
    ['a.docx', { 'word/document.xml': `<w:p>${fill('<w:t>')}</w:p>` }],
    ['a.xlsx', { 'xl/workbook.xml': `<sheet ${fill('a')}/><sheet ${fill('a="')}/>` }],
    ['a.xlsx', { 'xl/worksheets/sheet1.xml': fill('<row><c><v>') }],
    ['a.xlsx', workbook],
  ];
  for (const [index, [name, parts]] of cases.entries()) {
    const start = process.cpuUsage();
    // Being refused as too large is a fair outcome; an error with another status fails the
    // assertion.
    await preview(name, parts).catch((error) => assert.equal(error.statusCode, 413));
    const { user } = process.cpuUsage(start);
    // The time includes building the ZIP, so the two seconds have to cover both.
    assert.ok(user < 2_000_000, `case ${index} took ${user} µs`);
  }
});
