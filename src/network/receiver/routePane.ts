/** The port for one scanner console. */
import type { ReceiverStatus, ScannerRoute, Typed } from '../../base/records/network.ts';
import { el } from '../../kit/dom.ts';
import { addressesOf, input, labelled, remarkLine, showRemark } from '../shared/parts.ts';
import { type Pane, saved, settingsForm, switchRow } from './pane.ts';

/** `changed` draws the whole dialog with the answer to a change. */
export function routePane(changed: (status: ReceiverStatus) => void): Pane {
  const toggle = el('input', { id: 'route-enabled', type: 'checkbox' });
  const senderAe = input({ id: 'route-sender', maxLength: 16 });
  const aeTitle = input({ id: 'route-ae', maxLength: 16 });
  // The form has `noValidate`, so this range guides the number field but doesn't hold back a
  // submit.
  const port = input({ id: 'route-port', type: 'number', min: '1024', max: '65535' });
  const addresses = el('span', { className: 'selectable' });
  const saveButton = el('button', { className: 'button primary' }, 'Сохранить параметры консоли');
  const state = remarkLine('route-state');

  // Reads the controls at the moment of the call, so each save sends what stands there then.
  const typed = () => ({ enabled: toggle.checked, senderAe: senderAe.value, aeTitle: aeTitle.value, port: port.value });

  // Ends in one of three ways: a failed write leaves the fields and says so, a refused input
  // leaves the text fields and takes back the switch, and success redraws the whole dialog.
  async function save(route: Typed<ScannerRoute>): Promise<void> {
    // Has to be noted before the controls are disabled, as it is lost by that.
    const focused = document.activeElement as HTMLElement | null;
    // Keeps a second save from starting during the first. A disabled submit button also stops the
    // Enter key from submitting the form.
    toggle.disabled = saveButton.disabled = true;
    const status = await saved(api.net.setScanner(route), state);
    toggle.disabled = saveButton.disabled = false;
    // A control loses the focus while it is disabled.
    if (document.activeElement === document.body) focused?.focus();
    if (!status) return;
    // Redrawing on a refused input would wipe what the user has to correct, so `changed` is called
    // only without one.
    if (!status.inputError) return changed(status);
    // The switch goes back to the stored state, because the typed one was not taken.
    toggle.checked = status.config.scanner.enabled;
    showRemark(state, status.inputError, 'error');
    // A sender of spaces alone counts as blank, and so does a route that carries none.
    if (!route.senderAe?.trim()) senderAe.focus();
  }
  // Switching off sends nothing but the switch, so half-typed fields have no part in it. Switching
  // on sends them all.
  toggle.onchange = () => void save(toggle.checked ? typed() : { enabled: false });

  const element = settingsForm(
    () => save(typed()),
    switchRow(toggle, 'Принимать с консоли'),
    labelled('AE Title консоли', senderAe),
    labelled('AE Title Quillora', aeTitle),
    labelled('Порт Quillora', port),
    el('p', {}, 'IP Quillora · ', addresses),
    el('div', { className: 'net-actions' }, saveButton, state),
    el(
      'p',
      { className: 'quiet' },
      'Открытое исследование пополняется по мере приёма. Другие исследования появятся в базе.',
    ),
  );

  return {
    element,
    toggle,
    drawInputs({ config: { scanner } }) {
      toggle.checked = scanner.enabled;
      senderAe.value = scanner.senderAe;
      aeTitle.value = scanner.aeTitle;
      port.value = String(scanner.port);
    },
    drawTexts({ ips, direct }) {
      addresses.textContent = addressesOf(ips);
      // `direct` is the console's own port; the general port's error and counter are shown by the
      // other pane.
      if (direct.error) showRemark(state, direct.error, 'error');
      else if (direct.running) showRemark(state, `Приём с консоли работает · принято: ${direct.received}`, 'good');
      else showRemark(state, 'Приём с консоли выключен');
    },
  };
}
