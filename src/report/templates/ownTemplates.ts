/** The doctor's own templates: saved from a report, deleted, and carried to another computer. */
import type { ReportTemplate } from '../../base/records/report.ts';
import { quoted } from '../../i18n/language.ts';
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';
import { change } from '../document/changes.ts';
import { autotexts, storeAutotexts } from '../editor/autotexts.ts';
import { textOf } from '../editor/markup.ts';
import { headingOf } from '../editor/openReport.ts';
import { namesOfPatient } from '../editor/panelStudy.ts';
import { norm } from '../editor/phrases.ts';
import { judgeTemplate } from '../editor/readyText.ts';
import { renderTemplateName } from '../editor/sections.ts';
import { fetchTemplates, panel, SETTINGS, shownReport, shownTemplate } from '../editor/state.ts';
import { askText, confirm } from '../elements/dialogs.ts';
import { tell } from '../elements/elements.ts';
import { MOST_OWN_TEMPLATES } from './limits.ts';
import { sectionTemplate } from './sectionTemplate.ts';
import { type NewTemplate, ownOf, sameName, withTemplate } from './templateList.ts';

/** Wraps an action that works with files, so that the doctor hears of its failure. */
export const telling =
  <A extends unknown[]>(failure: string, work: (...args: A) => Promise<void>) =>
  (...args: A): Promise<void> =>
    work(...args).catch((error) => {
      console.error(error);
      tell(failure);
    });

const NOT_STORED = 'Не удалось сохранить шаблоны: диск недоступен';

export const overLimitNote = (left: number): string =>
  left ? `Своих шаблонов может быть не больше ${MOST_OWN_TEMPLATES}. Не поместилось: ${left}` : '';

/** As they are on disk now: another window may have changed them. */
async function currentOwn(): Promise<ReportTemplate[]> {
  await fetchTemplates();
  return ownOf(panel.templates);
}

async function storeOwn(list: ReportTemplate[]): Promise<void> {
  if (!(await api.report.saveTemplates(list))) throw new Error('The templates were refused');
  await fetchTemplates();
  renderTemplateName();
}

/** Gives the id of each; undefined for one that found no room. */
export async function addOwn(added: readonly NewTemplate[]): Promise<(string | undefined)[]> {
  let own = await currentOwn();
  const ids = added.map((template) => {
    const next = withTemplate(own, template);
    if (next.length > MOST_OWN_TEMPLATES) return undefined;
    own = next;
    return next.at(-1)!.id;
  });
  await storeOwn(own);
  return ids;
}

// no-i18n
const offeredName = (source?: ReportTemplate) =>
  source?.user ? source.name : `${source ? `${source.group}, ${source.name}` : 'Мой шаблон'} (мой)`;

/** The report's text without measured values and picks. */
export const saveAsTemplate = telling(NOT_STORED, async () => {
  const [report, source] = [shownReport(), shownTemplate()];
  if (!report?.sections.length) return;
  // What is no part of the template strikes nothing there either.
  const judged = judgeTemplate({ ...report, raw: '' }, source);
  const patient = namesOfPatient();
  const sections = report.sections.map((section, i) => ({
    ...headingOf(section),
    x: sectionTemplate(section, judged[i]!, patient),
  }));
  const saysMore = sections.some(({ x }, i) => x !== textOf(report.sections[i]!.tpl, 'notation'));
  const name = await askText('Название своего шаблона', offeredName(source));
  if (!name) return;
  const [id] = await addOwn([{ name, sections, group: source?.user && source.group }]);
  if (!id) return tell(overLimitNote(1));
  if (source && id !== source.id) await api.report.setForm(id, { copyOf: source.id });
  // Beside a template that holds this patient's findings, they would count as ready text. The assistant's open finding stands
  // only while it knows the template.
  if (shownReport() === report && !saysMore && !report.live) {
    change(panel.shown!, (changed) => Object.assign(changed, { tpl: id }), 'program');
    renderTemplateName();
  }
  tell(`Шаблон сохранён: ${quoted(name)}`);
});

/** One that is deleted already may still be that of a report. */
export const isStored = (template: ReportTemplate | undefined): template is ReportTemplate =>
  ownOf(panel.templates).some(({ id }) => id === template?.id);

export const deleteTemplate = telling(NOT_STORED, async () => {
  const template = shownTemplate();
  if (!isStored(template) || !(await confirm(`Удалить свой шаблон «${quoted(template.name)}»?`, 'Удалить'))) return;
  await storeOwn((await currentOwn()).filter((one) => one.id !== template.id || !sameName(one, template)));
  await api.report.setForm(template.id, null);
});

export const savePack = telling('Не удалось записать файл шаблонов', async () => {
  const templates = await currentOwn();
  const written = await api.report.savePack({ templates, autotexts: autotexts(), words: loadPref(SETTINGS.words, '') });
  if (written) tell(`Свои шаблоны сохранены в файл: ${templates.length}. Бланки Word в него не входят`);
});

export const loadPack = telling(NOT_STORED, async () => {
  const pack = await api.report.loadPack();
  if (!pack) return;
  if ('error' in pack) return tell('Это не файл шаблонов Quillora');

  const taken = (await addOwn(pack.templates)).filter(Boolean);
  const replaced = new Set(pack.autotexts.map(({ p }) => norm(p)));
  storeAutotexts([...autotexts().filter(({ p }) => !replaced.has(norm(p))), ...pack.autotexts]);
  // A line that stood there twice would correct its own result.
  const words = [loadPref(SETTINGS.words, ''), pack.words].flatMap((text) => text.split('\n')).filter(Boolean);
  savePref(SETTINGS.words, [...new Set(words)].join('\n'));
  const left = pack.skipped + pack.templates.length - taken.length;
  tell(
    `Загружено из файла: шаблонов ${taken.length}, автотекстов ${pack.autotexts.length}`,
    left ? '·' : '',
    overLimitNote(left),
  );
});
