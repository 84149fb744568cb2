import type { StudyGaps } from '../../base/records/studies.ts';
import type { StudyToExport } from '../severalStudies.ts';
import type { Choices } from './choices.ts';

/** An export that was written. */
export interface Outcome {
  token: string;
  text: string;
  /** Nothing failed on the way. */
  isWhole: boolean;
}

/** Writes the dialog's state line. */
export type Say = (text: string) => void;

/** What the dialog exports from: studies of a list, or a viewport. */
export interface ExportSource {
  /** Says what that is, under the title. */
  line: string;
  /** Tells one patient from the next. */
  patient: string;
  patientName: string;
  date: string;
  /** How de-identification stands at the opening, where the opener decides that. */
  anonymize?: boolean;
  /** The DICOM files of a choice. Fails when it isn't made of whole files. */
  files(choices: Choices): string[];
  /** What the studies lack, when the choice is all of them. */
  gaps(choices: Choices): StudyGaps[];
  /** The studies of a list; one of them or several. */
  studies?: StudyToExport[];
  viewport?: {
    /** The slices, and the shown one, at the opening. */
    count: number;
    index: number;
    forRange: boolean;
    isResliced(): boolean;
    hasKeys(): boolean;
    /** Pictures or a video; null when the doctor chose no target. */
    exportPictures(choices: Choices, say: Say): Promise<Outcome | null>;
  };
}
