/** What a draft is made of, and what the panel sends for that. */
import type { DraftRequest, DraftSection, ReportTemplate } from '../../base/records/report.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { headingOf, type OpenReport, type Voice } from '../editor/openReport.ts';
import { namesOfPatient } from '../editor/panelStudy.ts';
import { filledText, judgeTemplate, readyTextLeaving } from '../editor/readyText.ts';
import { withoutDraft } from '../editor/savedDraft.ts';
import { enteredText, lines, secPlain } from '../editor/sectionText.ts';
import { shownReport, templateById } from '../editor/state.ts';
import { templateLabel } from '../editor/templateLabel.ts';
import { TITLES } from '../plainReport.ts';
import { tail } from './keptDraft.ts';

export interface DraftInput {
  text: string;
  /** Nothing was dictated freely: it is the sections' own text. */
  fromSections?: boolean;
  /** The report with the draft that the text extends, or without any. */
  onto: Pick<OpenReport, 'sections' | 'asm'>;
}

interface Setting {
  study: StudyRecord;
  /** Of the active viewport. */
  series?: SeriesRecord | null;
  template?: ReportTemplate;
  voice: Voice;
  local: boolean;
}

export function entered({ sections, tpl }: OpenReport, index: number): string {
  const [section, template] = [sections[index]!, templateById(tpl)];
  return enteredText(section, index, template, () => filledText(section, template));
}

/** What an assembly would take now: the words after the draft, the free dictation, or else the sections' text. */
export function draftInput(report = shownReport()): DraftInput {
  if (!report) return { text: '', onto: { sections: [], asm: null } };
  const { asm, raw } = report;
  const addition = tail(report);
  if (addition !== null) return { text: addition, onto: report };
  if (asm || /[\p{L}\d]/u.test(raw)) return { text: raw.trim(), onto: withoutDraft(report) };
  const written = report.sections.map(({ t, k }, i) => {
    const text = entered(report, i);
    return text && `${k ? TITLES[k] : t}: ${text}`;
  });
  return { text: lines(...written), fromSections: true, onto: report };
}

export function draftSections(report: OpenReport, template?: ReportTemplate): DraftSection[] {
  const ready = judgeTemplate(report, template);
  return report.sections.map((section, i) => {
    const entered = enteredText(section, i, template, () => readyTextLeaving(ready[i]!));
    return { ...headingOf(section), x: entered || secPlain(section, true), own: entered !== '' };
  });
}

export function draftRequest(
  report: OpenReport,
  { text, fromSections = false, onto }: DraftInput,
  { study, series, template, voice, local }: Setting,
): DraftRequest {
  const sections = draftSections({ ...report, ...onto }, template);
  const isRecorded = !fromSections && !onto.asm && voice.raw === report.raw;
  return {
    study: study.uid,
    patient: namesOfPatient(study),
    title: templateLabel(template),
    modality: (series && study.series.includes(series) ? series : study.series[0])?.modality ?? '',
    said: text,
    group: template?.group ?? '',
    tpl: template?.name ?? '',
    takes: isRecorded ? [...voice.takes] : [],
    fromSections,
    alt: fromSections ? '' : voice.alt,
    third: fromSections ? '' : voice.third,
    ...(fromSections && { sectionInputs: sections.flatMap(({ own, x }, to) => (own ? [{ to, text: x }] : [])) }),
    sections,
    local,
  };
}
