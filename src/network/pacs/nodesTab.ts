/** The tab that lists, tests, adds, changes and deletes PACS nodes. */
import type { PacsNode } from '../../base/records/network.ts';
import { quoted } from '../../i18n/language.ts';
import { askConfirmation } from '../../kit/dialogs/confirm.ts';
import { button, el } from '../../kit/dom.ts';
import { pacsNodes } from '../shared/pacsNodes.ts';
import { choice, input, labelled, markChosen, recordedText, remarkLine, showRemark } from '../shared/parts.ts';
import { createItCard } from './itCard.ts';
import { NO_ANSWER } from './searchPasses.ts';

const METHODS = ['C-Move', 'C-Get'] as const;
/**
 * The empty `id` is what tells adding from changing: the form's title, the cancel button and the
 * saved record all depend on it.
 */
const NEW_NODE: PacsNode = { id: '', name: '', aeTitle: '', host: '', port: 104, retrieveMethod: 'C-Move' };
const NO_NODES = 'Узлов пока нет. Данные PACS (AE Title, адрес, порт) даёт ИТ-отдел.';

/**
 * A rejected call is turned into a failed answer, so the line never stays at "checking".
 */
async function testNode(id: string, line: HTMLElement): Promise<void> {
  showRemark(line, 'Проверяю…');
  const { ok, error } = await api.pacs.echo(id).catch(() => ({ ok: false, error: NO_ANSWER }));
  if (ok) showRemark(line, 'Связь есть: PACS отвечает на Echo', 'good');
  else showRemark(line, `Нет связи: ${error}`, 'error');
}

/** `changed` hears that the list is another, with the node that was saved. */
export function createNodesTab(changed: (savedId?: string) => Promise<void>) {
  // The node whose `id` goes with the next save. The method is kept beside it because it has no
  // text field to be read from.
  let editing = NEW_NODE;
  let retrieveMethod = editing.retrieveMethod;

  const list = el('div', { id: 'pacs-node-list', className: 'net-list' });
  const card = createItCard();
  const title = el('h3');
  const name = input({ id: 'pn-name', placeholder: 'Например, PACS больницы' });
  const aeTitle = input({ id: 'pn-ae', maxLength: 16, placeholder: 'Даёт ИТ-отдел' });
  const host = input({ id: 'pn-host', placeholder: 'IP или имя сервера' });
  const port = input({ id: 'pn-port', type: 'number', min: '1', max: '65535' });
  const methods = el('fieldset', { id: 'pn-method', className: 'fseg', ariaLabel: 'Способ получения' });
  const cancel = button('Отмена', () => edit(NEW_NODE));
  const result = remarkLine('pn-result');

  // Reads the fields at the moment of the call; the port is still a string here.
  const typed = () => ({
    name: name.value,
    aeTitle: aeTitle.value,
    host: host.value,
    port: port.value,
    retrieveMethod,
  });

  // Every change of method comes through here, so that the variable, the marked choice and the
  // card agree.
  function chooseMethod(method: PacsNode['retrieveMethod']): void {
    retrieveMethod = method;
    markChosen(methods, method);
    card.showNode(typed());
  }

  // Fills the form for a node, or empties it with NEW_NODE. chooseMethod comes last: it redraws
  // the card from the fields, and setting them from code raises no input event.
  function edit(node: PacsNode): void {
    editing = node;
    title.textContent = node.id ? `Изменить узел «${quoted(node.name)}»` : 'Добавить узел PACS';
    [name.value, aeTitle.value, host.value, port.value] = [node.name, node.aeTitle, node.host, String(node.port)];
    cancel.hidden = !node.id;
    chooseMethod(node.retrieveMethod);
  }

  // Gives a failed call the same shape as a refusal, so save and remove need one error branch for
  // both.
  const notWritten = (error: Error) => ({ error: `Не удалось сохранить настройки: ${error.message}` });

  async function save(): Promise<void> {
    const answer = await api.pacs.saveNode({ id: editing.id, ...typed() }).catch(notWritten);
    // An empty answer ends the save quietly, and the form keeps what was typed.
    if (!answer) return;
    if ('error' in answer) return showRemark(result, answer.error, 'error');
    showRemark(result, `Сохранено: ${quoted(answer.node.name)}`, 'good');
    // Back to adding before the list is reloaded; otherwise a second press would save over the
    // same node again.
    edit(NEW_NODE);
    await changed(answer.node.id);
  }

  async function remove(node: PacsNode): Promise<void> {
    if (!(await askConfirmation(`Удалить узел «${quoted(node.name)}» из списка?`, 'Удалить'))) return;
    const answer = await api.pacs.deleteNode(node.id).catch(notWritten);
    if ('error' in answer) return showRemark(result, answer.error, 'error');
    // Saving the form would bring it back.
    if (editing.id === node.id) edit(NEW_NODE);
    await changed();
  }

  // Each row owns its echo line, so several nodes can be tested at once without overwriting each
  // other's result.
  function row(node: PacsNode): HTMLElement {
    const echoLine = remarkLine();
    const address = el('small', { className: 'no-i18n' }, `${node.aeTitle} · ${node.host}:${node.port}`);
    const change = () => {
      edit(node);
      name.focus();
    };
    return el(
      'div',
      { className: 'net-row' },
      el('div', {}, el('b', {}, recordedText(node.name)), address, echoLine),
      button('Проверить связь', () => testNode(node.id, echoLine)),
      button('Изменить', change),
      button('Удалить', () => remove(node)),
    );
  }

  // The choices have to be in place before the first edit(), which marks one of them.
  methods.append(...METHODS.map((method) => choice(method, method, () => chooseMethod(method))));
  const submit = el('button', { id: 'pn-save', className: 'button primary' }, 'Сохранить узел');
  // The browser's own checks are switched off, so the port's limits do not stop a submit; a
  // refusal is shown from the answer to saveNode.
  const form = el(
    'form',
    { className: 'net-stack', noValidate: true, oninput: () => card.showNode(typed()) },
    title,
    labelled('Название', name),
    labelled('AE Title', aeTitle),
    labelled('Адрес', host),
    labelled('Порт', port),
    el('div', { className: 'net-field' }, el('span', {}, 'Способ получения'), methods),
    el('div', { className: 'net-actions' }, submit, cancel, result),
  );
  // Covers the button and the Enter key alike; without preventDefault the browser would submit the
  // form itself and reload the page.
  form.onsubmit = (event) => {
    event.preventDefault();
    void save();
  };
  edit(NEW_NODE);
  const tip = el('small', { className: 'quiet' }, 'При необходимости передайте фото карточки в ИТ-отдел.');

  return {
    element: el('div', { id: 'pacs-nodes' }, list, form, el('div', { className: 'net-stack' }, card.element, tip)),
    firstField: name,
    showReceiver: card.showReceiver,
    // Draws from the list already loaded, so it has to follow loadPacsNodes. The rows are new, and
    // earlier echo results go with the old ones.
    nodesLoaded(): void {
      const rows = pacsNodes().map(row);
      list.replaceChildren(...(rows.length ? rows : [el('p', { className: 'quiet' }, NO_NODES)]));
    },
  };
}
