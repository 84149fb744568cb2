/** What the hospital's IT staff need in order to enter this computer on the PACS, made to be photographed. */
import type { PacsNode, ReceiverStatus } from '../../base/records/network.ts';
import { el } from '../../kit/dom.ts';
import { addressesOf, recordedText } from '../shared/parts.ts';

/**
 * Builds the elements once; afterwards two independent calls fill them in, one from the receiver's
 * status and one from the node form.
 */
export function createItCard() {
  const value = () => el('dd');
  // Each call makes its own element, since a DOM element can stand in one place only.
  const [method, ourAe, addresses, port] = [value(), value(), value(), value()];
  const portName = el('dt', {}, 'Входящий порт');
  const receiverOff = el('p', { id: 'pacs-receiver-off' }, 'Приём DICOM выключен');
  const archive = el('p', { id: 'pacs-archive', className: 'selectable' });
  const facts = el(
    'dl',
    { className: 'facts' },
    ...[el('dt', {}, 'Способ получения'), method],
    ...[el('dt', {}, 'AE Title Quillora'), ourAe],
    ...[el('dt', {}, 'IP Quillora'), addresses],
    ...[portName, port],
  );
  const heading = (text: string) => el('h3', {}, text);
  const parts = [heading('Для ИТ-отдела'), facts, receiverOff, heading('Архив больницы'), archive];

  return {
    element: el('section', { id: 'pacs-card', className: 'net-stack' }, ...parts),
    showReceiver({ config, ips, running }: ReceiverStatus): void {
      ourAe.textContent = config.aeTitle;
      addresses.textContent = addressesOf(ips);
      port.textContent = String(config.port);
      // `hidden` follows the receiver and `visibility` below follows the method, so neither call
      // undoes what the other has set.
      receiverOff.hidden = running;
    },
    // Takes the form's raw strings, so the card can follow the typing before anything is saved.
    showNode(typed: Record<'aeTitle' | 'host' | 'port', string> & Pick<PacsNode, 'retrieveMethod'>): void {
      method.textContent = typed.retrieveMethod;
      // A C-GET needs no port of ours. The lines keep their place, so that nothing jumps.
      for (const part of [portName, port, receiverOff])
        part.style.visibility = typed.retrieveMethod === 'C-Get' ? 'hidden' : '';
      // Tidied for display only. ' pacs1 ' with host 'srv' and no port gives "AE Title · PACS1 ·
      // srv:104"; an empty title or host drops out, and the port goes with the host.
      const [aeTitle, host] = [typed.aeTitle.trim().toUpperCase(), typed.host.trim()];
      const node = [aeTitle && `AE Title · ${aeTitle}`, host && `${host}:${typed.port || 104}`]
        .filter(Boolean)
        .join(' · ');
      archive.replaceChildren(node ? recordedText(node) : 'AE Title, адрес и порт PACS пока не указаны.');
    },
  };
}
