/** The folded part of the templates window. */
import { el } from '../../kit/dom.ts';
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';
import { editAuto } from '../editor/autotexts.ts';
import { publishCurrent } from '../editor/saving.ts';
import { panel, SETTINGS, shownReport, shownTemplate } from '../editor/state.ts';
import { addSection, addSlot, setEditing } from '../editor/structure.ts';
import { action } from '../elements/dialogs.ts';
import { DRAFT_FIRST, tell } from '../elements/elements.ts';
import { importTemplates } from './importTemplates.ts';
import { NO_DESCRIPTION, showKeptValues } from './keptInForm.ts';
import { COMMON_FORM } from './limits.ts';
import { deleteTemplate, isStored, loadPack, saveAsTemplate, savePack, telling } from './ownTemplates.ts';
import { pasteSettings } from './pasteSettings.ts';

/**
 * Builds the tools as titled groups of buttons, with two text settings that are stored as they are
 * typed. Each button made by tool closes the window first and acts second, so the caret is back in
 * the report before an action such as addSlot runs. The clinic's form is set and dropped through
 * api.report.setForm, and both actions are wrapped in telling with the words for a failure. Which
 * buttons are disabled or pressed is settled once, when the tools are built.
 */
const chooseCommonForm = telling('Не удалось прочитать файл Word', async () => {
  const chosen = await api.report.setForm(COMMON_FORM);
  // This answer is a truthy string, so it has to be caught before the lines below take it for a
  // chosen form.
  if (chosen === 'no-description') return tell(NO_DESCRIPTION);
  // A falsy answer means that no form was set, and ends without a message.
  if (!chosen) return;
  tell('Бланк клиники выбран: «Открыть в Word» будет вписывать описание в него');
  await showKeptValues([COMMON_FORM]);
});

const dropCommonForm = telling('Не удалось убрать бланк клиники', async () => {
  // The explicit null is what drops the form: with the argument left out, as in chooseCommonForm,
  // the same call sets one.
  await api.report.setForm(COMMON_FORM, null);
  tell('Бланк клиники убран');
});

/**
 * Ties a field to one stored preference, which is read now and at each focus and written at each
 * input, so there is nothing to save on closing. Only onfocus and oninput are taken here, which
 * leaves the onchange of the first-line field in force.
 */
function setting(label: string, key: string, field: HTMLInputElement | HTMLTextAreaElement): HTMLElement {
  field.className = 'field';
  field.value = loadPref(key, '');
  // Another window may have written there.
  field.onfocus = () => Object.assign(field, { value: loadPref(key, '') });
  field.oninput = () => savePref(key, field.value);
  return el('label', { className: 'rep-setting' }, el('span', {}, label), field);
}

const group = (title: string, ...tools: HTMLElement[]) =>
  el('div', { className: 'rep-setting' }, el('span', {}, title), el('div', { className: 'rep-buttons' }, ...tools));

/** A button closes the window, and acts on the report behind it. */
export function buildTools(close: () => void): HTMLElement {
  // The state is assigned after action has made the button, so its title, disabled and ariaPressed
  // have the last word.
  const tool = (label: string, run: () => unknown, state: Partial<HTMLButtonElement> = {}) =>
    Object.assign(
      action(label, () => {
        close();
        run();
      }),
      state,
    );
  // While the report holds asm, sections can be neither renamed nor added. The spread comes last
  // in the first tool, so DRAFT_FIRST replaces its usual title. A place for a number can still be
  // added.
  const fixedByDraft = shownReport()?.asm ? { disabled: true, title: DRAFT_FIRST } : {};

  return el(
    'div',
    { className: 'rep-tools' },
    group(
      'Разделы',
      tool('Править названия и состав разделов', () => setEditing(!panel.editing), {
        title: 'Названия разделов можно менять, у каждого раздела появится крестик',
        ariaPressed: String(panel.editing),
        ...fixedByDraft,
      }),
      tool('+ Раздел', addSection, fixedByDraft),
      tool('+ Место для числа', addSlot),
    ),
    group(
      'Свои шаблоны',
      tool('Сохранить как свой…', saveAsTemplate),
      tool('Удалить свой', deleteTemplate, { disabled: !isStored(shownTemplate()) }),
      tool('Из файла Word…', () => importTemplates(false)),
      tool('Из папки…', () => importTemplates(true)),
    ),
    group('Перенос на другой компьютер', tool('В файл…', savePack), tool('Из файла…', loadPack)),
    group('Общий бланк Word', tool('Бланк клиники…', chooseCommonForm), tool('Без бланка клиники', dropCommonForm)),
    group('Готовые фразы', tool('Автотексты…', editAuto)),
    setting('Первая строка описания', SETTINGS.head, el('input', { type: 'text', onchange: publishCurrent })),
    setting(
      'Словарь диктовки',
      SETTINGS.words,
      el('textarea', {
        rows: 3,
        spellcheck: false,
        placeholder: 'По одной замене в строке: как слышится = как пишется',
      }),
    ),
    pasteSettings(),
  );
}
