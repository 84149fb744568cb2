/** Every template, with a search field, and the tools that make the doctor's own. */
import type { ReportTemplate } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { el } from '../../kit/dom.ts';
import { caret } from '../document/view.ts';
import { fetchTemplates, panel, shownTemplate } from '../editor/state.ts';
import { templateLabel } from '../editor/templateLabel.ts';
import { action, openBox } from '../elements/dialogs.ts';
import { panelDocument, STUDY_FIRST, tell } from '../elements/elements.ts';
import { importTemplates } from './importTemplates.ts';
import { applyTemplate } from './startAnew.ts';
import { ownOf } from './templateList.ts';
import { buildTools } from './tools.ts';

/**
 * Shows the templates in a box, the doctor's own first and the others under their groups, and
 * narrows them as the query is typed. Each draw builds all rows anew from panel.templates. Picking
 * a row or adding a file closes the box and then acts, while the tools get a close that also puts
 * the caret back. For that the selection has to be copied before the box opens and the search
 * field takes the focus.
 */
function listRows(query: string, pick: (id: string) => void): HTMLElement[] {
  // The query must have gone through low already, as draw sees to. Group and name are joined by a
  // space, so one query may run across both, and an empty query matches every template.
  const matching = panel.templates.filter(({ group, name }) => low(`${group} ${name}`).includes(query));
  const builtIn = matching.filter(({ user }) => !user);
  const row = (template: ReportTemplate) =>
    Object.assign(
      action(templateLabel(template), () => pick(template.id), 'plain rep-row no-i18n'),
      {
        ariaCurrent: String(template === shownTemplate()),
      },
    );
  // The heading looks at all own templates and not at the matching ones, so a search without hits
  // does not claim that the doctor has none.
  return [
    el('h3', {}, ownOf(panel.templates).length ? 'Мои шаблоны' : 'Мои шаблоны · пока нет'),
    ...ownOf(matching).map(row),
    ...[...new Set(builtIn.map(({ group }) => group))].flatMap((group) => [
      el('h3', { className: 'no-i18n' }, group),
      ...builtIn.filter((template) => template.group === group).map(row),
    ]),
  ];
}

export function openTemplates(): void {
  if (!panel.shown) {
    tell(STUDY_FIRST);
    return;
  }
  // The search field takes the caret, and a number slot is inserted where it was.
  const selection = panelDocument().getSelection();
  // A range taken from a selection is live and would move with it, hence the clone. Without a
  // caret the value is falsy, and close leaves the selection alone.
  const range = caret() && selection?.getRangeAt(0).cloneRange();
  // The box is declared further down. That works because close runs only on a click, when openBox
  // has long returned.
  const close = () => {
    box.close();
    if (!range) return;
    selection?.removeAllRanges();
    selection?.addRange(range);
  };

  const search = el('input', {
    type: 'text',
    className: 'field',
    autocomplete: 'off',
    placeholder: 'Найти шаблон: «колен», «гипофиз»…',
  });
  const list = el('div', { className: 'rep-scroll rep-template-list' });
  const pick = (id: string) => {
    box.close();
    void applyTemplate(id);
  };
  const draw = () => list.replaceChildren(...listRows(low(search.value.trim()), pick));
  search.oninput = draw;
  draw();

  const addOwn = () => {
    box.close();
    void importTemplates(false);
  };
  const box = openBox({
    title: 'Шаблон описания',
    className: 'rep-templates',
    content: [
      action('+ Добавить свой шаблон из Word', addOwn),
      el(
        'p',
        { className: 'quiet' },
        'Выберите файл Word. Программа возьмёт из него разделы описания, а сам файл станет вашим бланком: «Открыть в Word» будет вписывать описание в него.',
      ),
      search,
      list,
      el(
        'details',
        {},
        el('summary', {}, 'Ещё: папка шаблонов, бланк клиники, разделы, автотексты, словарь диктовки'),
        buildTools(close),
      ),
    ],
    onEnter() {
      // Enter takes the first row drawn, but only from the search field with something typed in
      // it. Otherwise a stray Enter would start the report over from whichever template stands
      // first.
      if (panelDocument().activeElement === search && search.value.trim()) list.querySelector('button')?.click();
    },
  });
  search.focus();
  list.querySelector('[aria-current="true"]')?.scrollIntoView({ block: 'center' });

  // Another window may have added some.
  const listed = JSON.stringify(ownOf(panel.templates));
  // The lists are compared as text, and without a difference nothing is redrawn, so the scroll
  // position and a focused row stay as they are.
  fetchTemplates().then(() => JSON.stringify(ownOf(panel.templates)) !== listed && draw(), console.error);
}
