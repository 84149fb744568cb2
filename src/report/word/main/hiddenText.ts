/**
 * What a form holds besides the text on its pages: comments, changes that Word tracks, properties, bookmarks,
 * descriptions of pictures, values behind fields. All of it may name the patient of an earlier report, and none of it
 * is needed in a new one.
 */

import type { WordPackage } from './wordPackage.ts';
import { applyEdits, attributeOf, childOf, type Edit, findAll, parseXml, type XmlElement } from './xml.ts';

const HIDDEN_PARTS = /^(?:docProps|customXml|word\/(?:comments|people|glossary|embeddings|activeX|ink))/i;
/** The parts with text in Word's own vocabulary. */
const TEXT_PART = /<w:(?:document|hdr|ftr|footnotes|endnotes|settings)[\s>]/;

const REMOVED = new Set(
  `del moveFrom moveFromRangeStart moveFromRangeEnd moveToRangeStart moveToRangeEnd commentRangeStart commentRangeEnd
  commentReference annotationRef bookmarkStart bookmarkEnd dataBinding placeholder alias tag docVars mailMerge
  attachedTemplate rPrChange pPrChange sectPrChange tblPrChange tblPrExChange tblGridChange trPrChange tcPrChange
  numberingChange tblCaption tblDescription helpText statusText softHyphen altChunk`
    .split(/\s+/)
    .map((name) => `w:${name}`),
);
/** A link's address may name the patient, where its text does not. */
const UNWRAPPED = new Set(['w:ins', 'w:moveTo', 'w:hyperlink']);
/** Fields that show something else than a stored text. The result of any other one stays as plain text. */
const LIVING_FIELD = /^\s*(?:PAGE|NUMPAGES|SECTIONPAGES|DATE|TIME|SYMBOL|EQ|FORMCHECKBOX|FORMDROPDOWN)\b/i;

const cut = ({ start, end }: { start: number; end: number }): Edit => ({ start, end, text: '' });
const unwrap = ({ start, innerStart, innerEnd, end }: XmlElement): Edit[] => [
  cut({ start, end: innerStart }),
  cut({ start: innerEnd, end }),
];

function fieldEdits(xml: string, root: XmlElement): Edit[] {
  const marks = [...findAll(root, 'w:fldChar'), ...findAll(root, 'w:instrText')].sort((a, b) => a.start - b.start);
  const open: { marks: XmlElement[]; code: string }[] = [];
  const edits: Edit[] = [];
  for (const mark of marks) {
    const type = attributeOf(xml, mark, 'w:fldCharType');
    if (type === 'begin') open.push({ marks: [], code: '' });
    const field = open.at(-1);
    if (!field) continue;
    field.marks.push(mark);
    if (mark.name === 'w:instrText') field.code += xml.slice(mark.innerStart, mark.innerEnd);
    if (type !== 'end') continue;
    open.pop();
    if (!LIVING_FIELD.test(field.code)) edits.push(...field.marks.map(cut));
  }
  const simple = findAll(root, 'w:fldSimple').filter((field) => !LIVING_FIELD.test(attributeOf(xml, field, 'w:instr')));
  return [...edits, ...simple.flatMap(unwrap)];
}

/** A caption and its key image, which an earlier report brought along. */
function keyImageEdits(xml: string, root: XmlElement): Edit[] {
  const paragraphs = findAll(root, 'w:p');
  return paragraphs.flatMap(({ start, end }, i) => {
    if (!/<wp:docPr\s[^<>]*name="Quillora \d+"/.test(xml.slice(start, end)) || !paragraphs[i - 1]) return [];
    return [cut(paragraphs[i - 1]!), cut({ start, end })];
  });
}

const FREE_TEXT = /\s(?:descr|title|alt|ID|o:title|tooltip|w:tooltip|w:fullDate|w:lastValue)=(?:"[^"<]*"|'[^'<]*')/g;

function withoutHidden(xml: string): string {
  const plain = xml.replace(/<!--[\s\S]*?-->|<o:OLEObject\s[^<>]*\/>/g, '').replace(/[\u00ad\u200b-\u200f\u2060]/g, '');
  const root = parseXml(plain);
  const edits: Edit[] = [...fieldEdits(plain, root), ...keyImageEdits(plain, root)];
  const visit = (element: XmlElement): void => {
    const isName = element.name === 'w:name' && element.parent?.name === 'w:ffData';
    if (element.name === 'w:tr' && childOf(childOf(element, 'w:trPr'), 'w:del')) edits.push(cut(element));
    else if (REMOVED.has(element.name) || isName) edits.push(cut(element));
    else {
      if (UNWRAPPED.has(element.name)) edits.push(...unwrap(element));
      element.children.forEach(visit);
    }
  };
  visit(root);
  return applyEdits(plain, edits).replace(/<[A-Za-z][^<>]*>/g, (tag) =>
    tag
      .replace(FREE_TEXT, '')
      .replace(/^(<(?:\w+:)?(?:docPr|cNvPr)\s(?:[^<>]*\s)?name=)(?:"[^"]*"|'[^']*')/, '$1"Picture"'),
  );
}

export function removeHidden(form: WordPackage): void {
  for (const name of [...form.keys()]) {
    if (HIDDEN_PARTS.test(name)) form.delete(name);
    else if (name.startsWith('word/charts/') && name.endsWith('.xml'))
      form.set(name, Buffer.from(String(form.get(name)).replace(/<c:externalData[\s\S]*?<\/c:externalData>/g, '')));
    else if (/^word\/[^/]+\.xml$/.test(name)) {
      const xml = String(form.get(name));
      if (TEXT_PART.test(xml)) form.set(name, Buffer.from(withoutHidden(xml)));
    }
  }
}
