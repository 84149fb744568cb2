/** The dot on the receiver's button, which tells whether studies can come in. */
import { latestOnly } from '../../base/latestOnly.ts';
import type { ReceiverStatus } from '../../base/records/network.ts';
import { byId } from '../../kit/dom.ts';
import './receiverDot.css';

/**
 * Null until the first answer, and until then `isReceiving` says no.
 */
let status: ReceiverStatus | null = null;

/**
 * Either port is enough: the general one or the console's.
 */
export const isReceiving = (): boolean => Boolean(status?.running || status?.direct.running);

export function followReceiver(buttonId: string): void {
  const requests = latestOnly();
  const button = byId(buttonId);
  async function netDot(): Promise<void> {
    const isLatest = requests.begin();
    const answer = await api.net.status();
    // Changes can follow each other quickly; an answer overtaken by a newer request must not bring
    // back the older state.
    if (!isLatest()) return;
    status = answer;
    button.classList.toggle('on', isReceiving());
    // Looks at the general port alone, so with the console's port running both classes can be on.
    button.classList.toggle('err', Boolean(status?.error));
  }
  button.classList.add('net-dot');
  api.net.onChanged(() => void netDot());
  void netDot();
}
