/** The choice of the global key that pastes the report into another program. */
import type { PasteKeyState } from '../../base/records/report.ts';
import { el } from '../../kit/dom.ts';
import { telling } from './ownTemplates.ts';

export function pasteKeyProblem({ key, problem }: PasteKeyState): string {
  if (problem === 'taken') return `Клавиша ${key} занята другой программой: выберите другую в окне шаблонов`;
  // An empty string means no problem, and assigning it to the status paragraph clears an earlier
  // message.
  return problem
    ? 'Клавиша «Вставить описание» недоступна на этом компьютере. Кнопка «Копировать описание» работает'
    : '';
}

/** The fields fill in when the main process has answered. */
export function pasteSettings(): HTMLElement {
  // Both fields start disabled and stay so when `pasteGet` gives no state, so nothing can be saved
  // before the stored settings are known.
  const keys = el('select', { className: 'field', disabled: true });
  const auto = el('input', { type: 'checkbox', disabled: true });
  const problem = el('p', { className: 'rep-problem', role: 'status' });
  const permission = el(
    'p',
    { className: 'quiet', hidden: true },
    'Для вставки разрешите Quillora управление компьютером в настройках системы',
  );

  const pasteChanged = telling('Не удалось сохранить настройку клавиши', async () => {
    // Key and checkbox go together whichever of them changed, and the state that comes back
    // decides whether the problem text appears or is cleared.
    const state = await api.report.pasteSet({ key: keys.value, auto: auto.checked });
    if (state) problem.textContent = pasteKeyProblem(state);
  });
  keys.onchange = auto.onchange = () => void pasteChanged();
  void api.report.pasteGet().then((state) => {
    if (!state) return;
    // A key with an empty name is offered as «выключена», which is how the doctor turns the key
    // off.
    keys.append(
      ...state.keys.map((key) => el('option', { value: key, selected: key === state.key }, key || 'выключена')),
    );
    // Setting `checked` from code fires no change event, so filling in the fields does not save
    // them again.
    auto.checked = state.auto;
    keys.disabled = auto.disabled = false;
    permission.hidden = !state.mac;
    problem.textContent = pasteKeyProblem(state);
  });

  return el(
    'div',
    { className: 'rep-paste' },
    el('label', { className: 'check' }, 'Клавиша «Вставить описание»', keys),
    el('label', { className: 'check' }, auto, 'Сразу вставлять в открытую программу'),
    permission,
    problem,
  );
}
