/** A template that was somebody's report: who it was, and what was concluded about them, is none of the next patient's. */
// no-i18n-file
import type { TemplateSection } from '../../../base/records/report.ts';
import { capitalised } from '../../language/finishSentence.ts';
import { saysNormal } from '../../placing/normal.ts';
import type { FormerPatient } from '../../word/main/formerPatient.ts';
import { applyEdits } from '../../word/main/xml.ts';

const ONLY_PERSON = /^(?:(?:пациент|больн|фио|возраст|мужчин|женщин|лет|год)[а-яё]*|г\.?\s?р\.?|[\s.,:;()–—-])*$/i;

/** «У пациентки Ивановой» */
const WITH_PATIENT = /(?<![а-яё])у\s(?:(?:пациент|больн)[а-яё]+\s)?$/i;

export function withoutNames(text: string, patient: FormerPatient): string {
  // Dates of studies belong to comparisons.
  const mentions = patient.find(text).filter(({ kind }) => kind !== 'studied');
  if (!mentions.length) return text;
  const edits = mentions.map(({ start, end }) => {
    const beside = WITH_PATIENT.exec(text.slice(0, start))?.[0] ?? '';
    return { start: start - beside.length, end, text: '' };
  });
  const rest = applyEdits(text, edits).replace(/\s+(?=[\s.,;:])/g, '');
  return ONLY_PERSON.test(rest) ? '' : capitalised(rest.replace(/^[\s.,:;–—-]+/, ''));
}

/** An ordinary conclusion would do for anybody, and stays with its recommendations. */
export function withoutConclusion(sections: TemplateSection[]): TemplateSection[] {
  const isOrdinary = sections.every(({ k, x }) => k !== 'concl' || saysNormal(x.replace(/[⟦⟧⟨⟩]/g, '')));
  return isOrdinary ? sections : sections.map((section) => (section.k ? { ...section, x: '' } : section));
}
