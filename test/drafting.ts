/** Sections and requests for the tests of drafting. */
import type { DraftRequest, DraftSection, ReportTemplate } from '../src/base/records/report.ts';
import builtIn from '../src/report/templates/templates.json';

export const TEMPLATES = builtIn as ReportTemplate[];

export const LUMBAR = 'позвоночник-пояснично-крестцовый-отдел';
export const ABDOMEN = 'брюшная-полость-норма';

/** Empty sections with these titles; «Заключение» and «Рекомендации» get their kinds. */
export const titled = (...titles: string[]): DraftSection[] =>
  titles.map((t) => ({
    t,
    x: '',
    own: false,
    k: t === 'Заключение' ? 'concl' : t === 'Рекомендации' ? 'rec' : undefined,
  }));

/** The request of a panel that shows a built-in template untouched, or with all its ready text switched off. */
export function requestFor(templateId: string, said: string, readyText = true): DraftRequest {
  const { group, name, sections } = TEMPLATES.find(({ id }) => id === templateId)!;
  const plain = (x: string) =>
    x.replace(/⟦(.*?)⟧/g, '{$1}').replace(/⟨(.*?)⟩/g, (_, options: string) => options.replaceAll('|', '/'));
  return {
    study: '1.2.3',
    patient: '',
    title: `${group} · ${name}`,
    modality: 'MR',
    said,
    group,
    tpl: name,
    sections: sections.map((section) => ({ ...section, x: readyText ? plain(section.x) : '', own: false })),
    takes: [],
    fromSections: false,
    alt: '',
    third: '',
    local: false,
  };
}

/** Section texts under their titles. */
export const byTitle = (sections: { t: string }[], secs: Record<number, string>): Record<string, string> =>
  Object.fromEntries(Object.entries(secs).map(([at, text]) => [sections[Number(at)]!.t, text]));
