/** Word documents for tests. */
import { JSDOM } from 'jsdom';
import { NAMESPACES, readPackage } from '../src/report/word/main/wordPackage.ts';
import { openProgramRig } from './programRig.ts';
import { addWordThread } from './studyThreads.ts';
import { writeZip } from './zips.ts';

export const p = (text: string, look = '', more = '') =>
  `<w:p><w:r>${look}<w:t xml:space="preserve">${text}</w:t></w:r>${more}</w:p>`;
export const lines = (...texts: string[]) => texts.map((text) => p(text)).join('');

/** A cell is a text, or its XML. */
export function table(...rows: string[][]): string {
  const cell = (content: string) => `<w:tc>${content.startsWith('<') ? content : p(content)}</w:tc>`;
  return `<w:tbl>${rows.map((row) => `<w:tr>${row.map(cell).join('')}</w:tr>`).join('')}</w:tbl>`;
}

/** A run that holds a text box, to hang on a paragraph. */
export const textBox = (content: string) =>
  '<w:r><w:pict><v:shape style="position:absolute;margin-left:300pt;width:150pt;height:40pt" type="#_x0000_t202">' +
  `<v:textbox><w:txbxContent>${content}</w:txbxContent></v:textbox></v:shape></w:pict></w:r>`;

export const documentXml = (body: string) =>
  `<w:document xmlns:w="${NAMESPACES.w}" xmlns:v="urn:schemas-microsoft-com:vml"><w:body>${body}<w:sectPr/></w:body></w:document>`;

export function writeDocx(file: string, body: string, parts: Record<string, string> = {}): Promise<string> {
  const main = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml';
  return writeZip(file, {
    '[Content_Types].xml': `<Types xmlns="${NAMESPACES.contentTypes}"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${main}"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${NAMESPACES.relationships}"><Relationship Id="rId1" Type="${NAMESPACES.r}/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': documentXml(body),
    ...parts,
  });
}

/** Read by a strict parser, which fails for damaged XML. */
export const parseStrictly = (xml: unknown): Document =>
  new JSDOM(String(xml), { contentType: 'application/xml' }).window.document;

/** Each paragraph's own text, text boxes after the paragraph that they hang on. */
export function textsOf(xml: unknown): string[] {
  const holder = (node: Element): Element => (node.tagName === 'w:p' ? node : holder(node.parentElement!));
  return [...parseStrictly(xml).getElementsByTagName('w:p')].map((paragraph) =>
    [...paragraph.getElementsByTagName('w:t')]
      .filter((text) => holder(text) === paragraph)
      .map(({ textContent }) => textContent)
      .join(''),
  );
}

export const textsOfFile = async (file: string) => textsOf((await readPackage(file)).get('word/document.xml'));

/** A small template with one slot and one choice. */
export const LIVER_TEMPLATE = lines(
  'Описание',
  'Печень: размером 12.5 x 10 ММ, контуры ровные/неровные',
  'Селезёнка: не увеличена',
  'Заключение',
  'Без патологии',
  'Подпись',
);

/** A program with its thread for Word files. */
export async function openWordRig() {
  const rig = openProgramRig();
  await addWordThread(rig.root);
  return rig;
}
