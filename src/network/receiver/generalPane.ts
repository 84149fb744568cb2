/** The port for anybody, and what the hospital's IT staff need to know of it. */
import type { ReceiverStatus } from '../../base/records/network.ts';
import { T } from '../../i18n/language.ts';
import { button, el } from '../../kit/dom.ts';
import { input, labelled, remarkLine, showRemark } from '../shared/parts.ts';
import { type Pane, saved, settingsForm, switchRow } from './pane.ts';

/**
 * Each row pads its name to ten characters, so the values line up: "AE Title:" has nine and gets
 * one more space, then the fixed one. The result is plain text with line breaks, shown in a `pre`
 * and copied from there as it stands.
 */
function nodeDescription({ config, ips, host }: ReceiverStatus): string {
  const row = (name: string, value: string | number) => `  ${name.padEnd(10)} ${value}`;
  return [
    T('Узел DICOM для отправки исследований (DICOM C-STORE):'),
    row('AE Title:', config.aeTitle),
    row(T('IP-адрес:'), ips.join(` ${T('или')} `) || T('нет сети')),
    row(T('Порт:'), config.port),
    row(T(api.windowFrame.platform === 'darwin' ? 'Имя Mac:' : 'Имя ПК:'), host),
    T('Проверка связи: DICOM Echo (C-ECHO). Принимаются любые AE Title отправителя.'),
  ].join('\n');
}

/** `changed` draws the whole dialog with the answer to a change. */
export function generalPane(changed: (status: ReceiverStatus) => void): Pane {
  // The switch saves at once, together with whatever stands in the other two fields, even if it
  // was typed and not yet saved. `save` is declared further down, which works because the handler
  // reads it only when the event comes.
  const toggle = el('input', { id: 'net-enabled', type: 'checkbox', onchange: () => void save() });
  // DICOM allows an AE title sixteen characters at most.
  const aeTitle = input({ id: 'net-ae', maxLength: 16 });
  const port = input({ id: 'net-port', type: 'number', min: '1', max: '65535' });
  const folder = el('span', { id: 'net-folder', className: 'no-i18n selectable' });
  const state = remarkLine('net-state');
  const description = el('pre', { id: 'net-it', className: 'selectable' });
  const echoLine = remarkLine('net-echo');

  // An answer about the connection belongs to the settings it was asked under, so it is wiped
  // before they change. A null status, from a failed write or from the request itself, leaves the
  // fields as they are; any other goes to `changed`, which redraws both panes.
  async function change(request: Promise<ReceiverStatus | null>): Promise<void> {
    showRemark(echoLine, '');
    const status = await saved(request, state);
    if (status) changed(status);
  }
  // The port travels as the text of its field, not as a number.
  const save = () => change(api.net.setConfig({ enabled: toggle.checked, aeTitle: aeTitle.value, port: port.value }));

  async function copy(): Promise<void> {
    await api.net.copy(description.textContent ?? '');
    showRemark(echoLine, 'Скопировано');
  }

  async function echo(): Promise<void> {
    // The request carries no settings, so values typed but not saved play no part in the check. No
    // answer at all counts as a failure with its own wording.
    const answer = await api.net.echo();
    if (answer?.ok) showRemark(echoLine, 'Связь есть: программа отвечает на Echo', 'good');
    else showRemark(echoLine, `Нет связи: ${answer?.error ?? 'Нет ответа'}`, 'error');
  }

  const chooseFolder = button('Изменить…', () => change(api.net.chooseFolder()));
  // The save button has no type and so submits the form: a click and the Enter key both end in
  // `save`.
  const element = settingsForm(
    save,
    switchRow(toggle, 'Принимать исследования с томографа и PACS'),
    labelled('AE Title', aeTitle),
    labelled('Порт', port),
    el(
      'div',
      { className: 'net-field' },
      el('span', {}, 'Папка'),
      el('div', { className: 'receiver-folder' }, folder, chooseFolder),
    ),
    el('div', { className: 'net-actions' }, el('button', { className: 'button primary' }, 'Сохранить'), state),
    el('h3', {}, 'Для ИТ-отдела'),
    description,
    el(
      'div',
      { className: 'net-actions' },
      button('Скопировать', copy),
      button('Проверить связь (C-ECHO)', echo),
      echoLine,
    ),
  );

  return {
    element,
    toggle,
    // Overwrites what is typed, so it may run only on opening or after a change went through.
    drawInputs({ config }) {
      toggle.checked = config.enabled;
      aeTitle.value = config.aeTitle;
      port.value = String(config.port);
    },
    drawTexts(status) {
      folder.textContent = status.config.folder;
      description.textContent = nodeDescription(status);
      // An error is told before the running state, so it wins if both are set.
      if (status.error) showRemark(state, status.error, 'error');
      else if (status.running) showRemark(state, `Приём работает · принято за сеанс: ${status.received}`, 'good');
      else showRemark(state, 'Приём выключен');
    },
  };
}
