/** Whether this installation has a way to the language model. The panel asks again each time it is shown. */

import { createEmitter } from '../../base/events.ts';
import { latestOnly } from '../../base/latestOnly.ts';

const asking = latestOnly();
let available = false;

export const cloudEvents = createEmitter<{ answered: [] }>();

export const canUseCloud = (): boolean => available;

export async function refreshCloud(): Promise<void> {
  const isLatest = asking.begin();
  const state = await api.report.aiState(false).catch(console.error);
  if (!isLatest()) return;
  available = state?.net ?? false;
  cloudEvents.emit('answered');
}
