/** Buttons that the page gives a command: they say what it is, call it and follow its state. */
import { T } from '../../i18n/language.ts';
import { el } from '../dom.ts';
import { icon } from '../look/icons.ts';
import { type Command, commandOf, keyOf, runCommand } from './commands.ts';

const dressed = new WeakSet<HTMLElement>();

const buttonsOfPage = () => document.querySelectorAll<HTMLButtonElement>('button[data-command]');

/** The small buttons of a cluster and of the status bar have no room for words. */
const hasWords = (button: HTMLElement) => !button.closest('.tool-cluster, .status-bar');

const labelOf = ({ label, name }: Command) => (typeof label === 'function' ? label() : (label ?? name));

function dress(button: HTMLButtonElement, id: string, command: Command): void {
  dressed.add(button);
  if (button.matches('.wide')) button.classList.add('button');
  else if (!button.matches('.choice-row > *')) button.classList.add('tool-button');
  if (command.icon && !button.querySelector('.icon')) button.prepend(icon(command.icon));
  if (hasWords(button)) button.append(el('span', { className: 'tb-label' }, labelOf(command)));
  if (command.menu) {
    // Menus close at every press outside but this one: see menu/dropdown.ts.
    button.classList.add('drop-btn');
    button.setAttribute('aria-haspopup', 'menu');
  }
  button.hidden = false;
  button.addEventListener('click', (click) => runCommand(id, button, click));
  nameKey(button, id, command);
}

function nameKey(button: HTMLButtonElement, id: string, command: Command): void {
  const key = keyOf(id);
  const hint = T(command.hint ?? command.name);
  button.title = key ? `${hint} (${key})` : hint;
  if (!hasWords(button)) button.ariaLabel = T(command.name);
}

/** What stands there may have been translated, so only a new text is written. */
const labels = new WeakMap<HTMLElement, string>();
function relabel(button: HTMLElement, text: string): void {
  const label = button.querySelector('.tb-label');
  if (!label || labels.get(button) === text) return;
  labels.set(button, text);
  label.textContent = text;
}

/** Brings every button in line with its command; a command that came since the last time gets its button shown. */
export function refreshButtons(): void {
  for (const button of buttonsOfPage()) {
    const id = button.dataset.command!;
    const command = commandOf(id);
    if (!command) continue;
    if (!dressed.has(button)) dress(button, id, command);
    if (command.enabled) button.disabled = !command.enabled();
    if (typeof command.label === 'function') relabel(button, labelOf(command));
    if (!command.on) continue;
    const on = command.on();
    button.classList.toggle('on', on);
    if (!command.menu) button.ariaPressed = String(on);
  }
}

/** After the doctor changed keys. */
export function renameKeys(): void {
  for (const button of buttonsOfPage()) {
    const command = commandOf(button.dataset.command!);
    if (command && dressed.has(button)) nameKey(button, button.dataset.command!, command);
  }
}
