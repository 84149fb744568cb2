/** The tools above the sections while the doctor edits the report's structure. */
import { addSection, addSlot, setEditing } from '../editor/structure.ts';
import { action } from '../elements/dialogs.ts';
import { ui } from '../elements/elements.ts';
import { saveAsTemplate } from '../templates/ownTemplates.ts';

export function fillEditBar(): void {
  ui.editBar.append(
    action('+ Раздел', addSection),
    action('+ Место для числа', addSlot),
    action('Сохранить как свой…', saveAsTemplate, 'rep-first'),
    action('Готово', () => setEditing(false), 'primary'),
  );
}
