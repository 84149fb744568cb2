/** What the panel sends to have a report drafted from free dictation. */
import type { DraftRequest, DraftSection, ReportTemplate } from '../../base/records/report.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { namesOfPatient } from '../editor/namesOfPatient.ts';
import { headingOf, type OpenReport, type Voice } from '../editor/openReport.ts';
import { judgeTemplate, withoutStruck } from '../editor/readyText.ts';
import { enteredText, secPlain } from '../editor/sectionText.ts';
import { templateLabel } from '../editor/templateLabel.ts';

export interface DraftInput {
  text: string;
  source: 'raw' | 'sections';
  /** The text was said after the kept draft, and extends it. */
  addition: boolean;
  /** That draft, where it is not the report's own. */
  kept?: OpenReport['asm'];
}

interface Setting {
  study: StudyRecord;
  /** Of the active viewport. */
  series?: SeriesRecord | null;
  template?: ReportTemplate;
  voice: Voice;
  local: boolean;
}

/** With `kept`, the draft's text stands for the sections that it holds. */
export function draftSections(report: OpenReport, template?: ReportTemplate, kept?: OpenReport['asm']): DraftSection[] {
  const leaving = withoutStruck(report.sections, judgeTemplate(report, template));
  return report.sections.map((section, i) => {
    const drafted = kept?.secs[i];
    if (drafted !== undefined) return { ...(kept?.base?.[i] ?? headingOf(section)), x: drafted, own: true };
    const entered = enteredText(section, i, template, leaving[i]);
    return { ...headingOf(section), x: entered || secPlain(section, true), own: entered !== '' };
  });
}

export function draftRequest(report: OpenReport, input: DraftInput, setting: Setting): DraftRequest {
  const { study, series, template, voice, local } = setting;
  const fromSections = input.source === 'sections';
  const sections = draftSections(report, template, input.addition ? (input.kept ?? report.asm) : null);
  const isRecorded = !fromSections && !input.addition && voice.raw === report.raw;
  return {
    study: study.uid,
    patient: namesOfPatient(study),
    title: templateLabel(template),
    modality: (series && study.series.includes(series) ? series : study.series[0])?.modality ?? '',
    said: input.text,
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
