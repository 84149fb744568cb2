/** Reports as radiologists dictate them, with what must be in the copied text and what may not stand beside it. */
import type { Modality } from '../studies/study.ts';
import cases from './cases.json';

/** In all words "a|b" means either; letters' case, ё and the kind of dash make no difference. */
export interface Finding {
  /** The beginning of its section's title. */
  in: string;
  /** All of them; the first names the finding. A word counts from its beginning, a number as a whole. */
  has: string[];
  /** Sentences of the template, or whole words of them, that may not stand in that section. */
  denies?: string[];
  /** Words that the conclusion needs. */
  conclusion?: string[];
}

export interface DictatedReport {
  id: string;
  /** The template follows from its name. */
  study: { modality: Modality; name: string; sex: string };
  /**
   * One phrase each, as a recogniser gives it. In "section > phrase" the section is said first where the doctor works by
   * sections. " / " is a breath, which cuts a phrase unless it is typed.
   */
  said: string[];
  conclusion?: string[];
  /** The conclusion is dictated everywhere; else only by sections, and the program has to offer one. */
  saysConclusion?: boolean;
  /** None in a normal study, which must come out without a question. */
  findings?: Finding[];
  /** What else was said. */
  remarks?: { in: string; has: string[] }[];
  /** Words that may be nowhere. */
  never?: string[];
}

export const DICTATED_REPORTS = cases as DictatedReport[];
