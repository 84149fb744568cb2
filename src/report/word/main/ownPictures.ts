/** Pictures of the earlier patient, such as a signature or a photograph: their descriptions name the patient. */
import type { FormerPatient } from './formerPatient.ts';
import type { WordPackage } from './wordPackage.ts';

const PICTURE = /<w:drawing\b(?:(?!<w:drawing\b|<w:txbxContent\b)[\s\S])*?<\/w:drawing>/g;
const DESCRIBED = /<wp:docPr\s[^<>]*>/;

const numberOf = (tag: string): string => /\sid="(\d+)"/.exec(tag)?.[1] ?? '';

/** The numbers of these pictures in each part of a form that still has its descriptions. */
export function picturesOf(form: WordPackage, former: FormerPatient): Map<string, Set<string>> {
  const parts = [...form].filter(([name]) => /^word\/[^/]+\.xml$/.test(name));
  return new Map(
    parts.map(([name, content]) => {
      const tags = (String(content).match(PICTURE) ?? []).map((picture) => DESCRIBED.exec(picture)?.[0] ?? '');
      return [name, new Set(tags.filter((tag) => former.find(tag.replaceAll('"', '\n')).length > 0).map(numberOf))];
    }),
  );
}

export const withoutPictures = (xml: string, numbers: ReadonlySet<string> = new Set()): string =>
  numbers.size === 0
    ? xml
    : xml.replace(PICTURE, (picture) => (numbers.has(numberOf(DESCRIBED.exec(picture)?.[0] ?? '')) ? '' : picture));
