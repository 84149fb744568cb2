/** What the doctor has to see of a Word form when it is chosen. */
import { el } from '../../kit/dom.ts';
import { action, answers, openBox } from '../elements/dialogs.ts';

export const NO_DESCRIPTION = 'Файл не может быть бланком: в нём нет строки «Описание»';

/** Filled-in values that stay in every report: they may be those of another patient. */
export async function showKeptValues(forms: string[]): Promise<void> {
  const values = new Set((await Promise.all(forms.map((id) => api.report.keptInForm(id)))).flat());
  if (!values.size) return;
  const close = action('Понятно', () => box.close(), 'primary');
  const box = openBox({
    title: 'Проверьте бланк',
    className: 'rep-import',
    content: [
      el(
        'p',
        {},
        'Это останется в каждом документе как есть. Если здесь данные пациента, сотрите их в файле и выберите его снова.',
      ),
      el('ul', { className: 'rep-scroll rep-found no-i18n' }, ...[...values].map((value) => el('li', {}, value))),
      answers(close),
    ],
  });
  close.focus();
}
