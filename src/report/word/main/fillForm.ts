/** Writes the report into a clinic's form, with this patient's values and dates, and nothing of an earlier patient. */
import type { FormFields, ReportParts } from '../../../base/records/report.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { type FormerPatient, formerPatientOf } from './formerPatient.ts';
import { removeHidden } from './hiddenText.ts';
import { picturesOf, withoutPictures } from './ownPictures.ts';
import { dropLostParts } from './packageLinks.ts';
import { afterReportLabel, type Paragraph, readParagraphs, reportStories, storiesOf } from './paragraphs.ts';
import {
  furtherValues,
  isNamed,
  marginValues,
  type PatientValue,
  passportValues,
  signatureValues,
  unlabelledDates,
  unlabelledNames,
  unlabelledNumbers,
  valueFor,
} from './passport.ts';
import { neededBetween, zoneEdits, zonesOf } from './reportZones.ts';
import { editText } from './runs.ts';
import { otherStudies, type StudyName, studyNameOf } from './studyName.ts';
import { DOCUMENT, type WordPackage } from './wordPackage.ts';
import { ancestorOf, applyEdits, attributeOf, type Edit, findAll, parseXml, type XmlElement } from './xml.ts';

const MARGINS = /^word\/(?:header|footer|footnotes|endnotes)\d*\.xml$/;

interface Page {
  name: string;
  xml: string;
  /** Before the report, or on a margin, and after it: these may mention the earlier patient. */
  above: Paragraph[];
  below: Paragraph[];
  values: PatientValue[];
  edits: Edit[];
}

/** The text after a label of the report in the same line goes, so that the label stands alone. */
function withBareLabels(xml: string): string {
  const edits = readParagraphs(xml, parseXml(xml)).flatMap(({ element, text }) => {
    const start = afterReportLabel(text);
    const end = text.slice(0, start).trimEnd().length;
    return start ? editText(xml, element, [{ start: end, end: text.length, text: '' }]) : [];
  });
  return applyEdits(xml, edits);
}

/** Undefined for a form without the description's label. */
function readDocumentPage(source: string, parts: ReportParts): Page | undefined {
  const xml = withBareLabels(source);
  const all = readParagraphs(xml, parseXml(xml));
  const stories = reportStories(all);
  if (!stories.length) return undefined;

  const reports = stories.map((story) => ({ box: story[0]!.box, ...zonesOf(xml, story, parts) }));
  const replaced = reports.flatMap(({ zones }) => zones.flatMap(({ paragraphs }) => paragraphs));
  const going = new Set(replaced.map(({ element }) => element));
  // Text boxes hang on paragraphs.
  const isReplaced = (element?: XmlElement): boolean =>
    element !== undefined && (going.has(element) || isReplaced(ancestorOf(element, 'w:p')));
  const kept = all.filter(({ element }) => !isReplaced(element));
  const startOf = (box?: XmlElement) => (reports.find((report) => report.box === box) ?? reports[0]!).start;
  // Further down, a name is the doctor's.
  const isAbove = ({ element, box }: Paragraph) => element.start < startOf(box);
  const needed = neededBetween(reports.flatMap(({ zones }) => zones.flatMap(({ paragraphs }) => paragraphs.slice(1))));
  const [above, below] = [kept.filter(isAbove), kept.filter((paragraph) => !isAbove(paragraph))];
  return {
    name: DOCUMENT,
    xml,
    above,
    below,
    values: [
      ...storiesOf(above).flatMap((story) => passportValues(xml, story)),
      ...storiesOf(below).flatMap((story) => signatureValues(xml, story)),
    ],
    edits: reports.flatMap(({ zones }) => zones.flatMap((zone) => zoneEdits(xml, zone, needed))),
  };
}

/** The header or footer of a page, or the notes. */
function readMargin(name: string, xml: string): Page {
  const above = readParagraphs(xml, parseXml(xml));
  const values = storiesOf(above).flatMap((story) => marginValues(xml, story));
  return { name, xml, above, below: [], values, edits: [] };
}

function patientEdits(
  { xml, values, above, below }: Page,
  former: FormerPatient,
  fields: FormFields,
  study?: StudyName,
): Edit[] {
  const valuesOf = groupBy(values, ({ paragraph }) => paragraph);
  return [...above, ...below].flatMap((paragraph, i, all) => {
    const own = valuesOf.get(paragraph) ?? [];
    const others = former
      .find(paragraph.text)
      .filter(({ start, end }) => !own.some((one) => start < one.end && end > one.start));
    const studies = otherStudies(paragraph, all[i - 1], study).filter(
      ({ start, end }) => ![...own, ...others].some((one) => start < one.end && end > one.start),
    );
    const edits = [...own, ...others].flatMap(({ kind, start, end }) => {
      const value = valueFor(kind, fields);
      // A line to write on stays where the program has nothing to write.
      if (!value && !/[\p{L}\d]/u.test(paragraph.text.slice(start, end))) return [];
      const gap = start === end && /\S$/.test(paragraph.text.slice(0, start)) ? ' ' : '';
      return [{ start, end, text: gap + value }];
    });
    return editText(xml, paragraph.element, [...edits, ...studies]);
  });
}

/** Empties the notes whose places in the text are gone. */
function dropLostNotes(form: WordPackage): void {
  const document = String(form.get(DOCUMENT));
  for (const kind of ['footnote', 'endnote']) {
    const name = `word/${kind}s.xml`;
    const xml = form.get(name) && String(form.get(name));
    if (!xml) continue;
    const used = new Set(
      [...document.matchAll(new RegExp(`<w:${kind}Reference\\s[^<>]*w:id="(-?\\d+)"`, 'g'))].map(([, id]) => id),
    );
    const lost = findAll(parseXml(xml), `w:${kind}`).filter(
      (note) => !attributeOf(xml, note, 'w:type') && !used.has(attributeOf(xml, note, 'w:id')),
    );
    form.set(
      name,
      Buffer.from(
        applyEdits(
          xml,
          lost.map(({ start, end }) => ({ start, end, text: '' })),
        ),
      ),
    );
  }
}

export interface OpenForm {
  /** The form without what no reader of its pages sees. */
  plain: WordPackage;
  /** The document first. */
  pages: Page[];
  former: FormerPatient;
  /** That show something of the earlier patient, by part. */
  pictures: Map<string, Set<string>>;
  /** Of the new report. */
  study: StudyName | undefined;
}

/** The patient of whom the pages tell. Values without labels join the others. */
function findFormer(pages: Page[]): FormerPatient {
  const allValues = () => pages.flatMap(({ values }) => values);
  const [document] = pages as [Page];
  // A name on the margin may be another one, or in other letters.
  const unnamed = isNamed(document.values) ? [] : isNamed(allValues()) ? [document] : pages;
  for (const page of unnamed) page.values.push(...unlabelledNames(page.above));
  for (const { above, values } of pages) values.push(...unlabelledNumbers(above, values));
  const labelled = formerPatientOf(allValues());
  for (const { above, below, values } of pages)
    values.push(...unlabelledDates(above, values, labelled, false), ...unlabelledDates(below, values, labelled, true));
  const dated = formerPatientOf(allValues());
  document.values.push(...storiesOf(document.above).flatMap((story) => furtherValues(story, document.values, dated)));
  return formerPatientOf(allValues());
}

const marginsOf = (form: WordPackage): Page[] =>
  [...form].flatMap(([name, content]) => (MARGINS.test(name) ? [readMargin(name, String(content))] : []));

/** The patient whose report a document is, also one that can be no form. */
export function patientOf(source: WordPackage): FormerPatient {
  const xml = String(source.get(DOCUMENT));
  const document = readDocumentPage(xml, { head: '', desc: [], concl: '', rec: '' }) ?? readMargin(DOCUMENT, xml);
  return findFormer([document, ...marginsOf(source)]);
}

/** Undefined for a form without the description's label. */
export function openForm(form: WordPackage, parts: ReportParts): OpenForm | undefined {
  const plain: WordPackage = new Map(form);
  removeHidden(plain);
  const document = readDocumentPage(String(plain.get(DOCUMENT)), parts);
  if (!document) return undefined;
  const pages = [document, ...marginsOf(plain)];
  const former = findFormer(pages);
  return { plain, pages, former, pictures: picturesOf(form, former), study: studyNameOf(parts) };
}

const STYLES = 'word/styles.xml';

/** A style that somebody has named after the patient. */
function renameStyles(form: WordPackage, former: FormerPatient): void {
  const xml = form.get(STYLES);
  if (!xml) return;
  let count = 0;
  const renamed = String(xml).replace(
    /(<w:(?:name|aliases)\s[^<>]*w:val=")([^"]*)/g,
    (whole, tag: string, name: string) => (former.find(name).length > 0 ? `${tag}Style ${++count}` : whole),
  );
  form.set(STYLES, Buffer.from(renamed));
}

export function fillPages({ plain, pages, former, pictures, study }: OpenForm, fields: FormFields): WordPackage {
  const filled: WordPackage = new Map(plain);
  for (const page of pages) {
    const xml = applyEdits(page.xml, [...page.edits, ...patientEdits(page, former, fields, study)]);
    filled.set(page.name, Buffer.from(withoutPictures(xml, pictures.get(page.name))));
  }
  renameStyles(filled, former);
  dropLostNotes(filled);
  dropLostParts(filled);
  return filled;
}

/** Changes the package in memory. False, with nothing changed, for a form without the description's label. */
export function fillForm(form: WordPackage, parts: ReportParts, fields: FormFields): boolean {
  const open = openForm(form, parts);
  if (!open) return false;
  const filled = fillPages(open, fields);
  form.clear();
  for (const [name, content] of filled) form.set(name, content);
  return true;
}
