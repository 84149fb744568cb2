/** Who may take a press on an image: the first that wants it has it, so the order is the behaviour. */
import { isViewingTool } from '../measure/toolNames.ts';
import { contextMenuAt } from './contextMenuAt.ts';
import { VIEWING_DRAGS } from './drags/viewingDrags.ts';
import { type Press, type PressDrag, RIGHT } from './press.ts';

/** A drag to follow, or "done" when the press has had its whole effect. */
export type Claim = PressDrag | 'done' | null;

const CLAIMANTS: ((press: Press) => Claim)[] = [rightButton, viewingTool];

export function claim(press: Press): Claim {
  for (const claimant of CLAIMANTS) {
    const claimed = claimant(press);
    if (claimed) return claimed;
  }
  return null;
}

/** The menu for a click, the right button's tool for a drag. */
function rightButton(press: Press): Claim {
  if (press.button !== RIGHT) return null;
  const drag = viewingTool(press);
  return {
    move: (motion) => press.moved && drag?.move?.(motion),
    release: () => {
      if (!press.moved) contextMenuAt(press.viewport, press.event.clientX, press.event.clientY, null);
    },
  };
}

function viewingTool(press: Press): PressDrag | null {
  const { tool } = press;
  return isViewingTool(tool) ? { move: (motion) => VIEWING_DRAGS[tool](press, motion) } : null;
}
