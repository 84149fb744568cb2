import { el } from '../../kit/dom.ts';
import { runReported } from '../../viewer/launcher/programs.ts';
import { renderToolBody } from '../../viewer/launcher/steps/stepColumn.ts';

export interface SaveState {
  /** The maps on the screen are in the study already. */
  saved: boolean;
  saving: boolean;
}

/** For a step's body. A second press would write the same series again, so it rests from the first one on. */
export function saveButton(state: SaveState, save: () => Promise<void>, title = ''): HTMLButtonElement {
  async function onclick(): Promise<void> {
    state.saving = true;
    renderToolBody(true);
    await runReported(save);
    state.saving = false;
    renderToolBody(true);
  }
  const disabled = state.saved || state.saving;
  return el(
    'button',
    { type: 'button', className: 'button map-save', title, disabled, onclick },
    state.saved ? 'Сохранено в исследование ✓' : 'Сохранить карты в исследование',
  );
}
