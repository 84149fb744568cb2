import { isMenuOpen } from '../../kit/menu/dropdown.ts';

const STEPS: Readonly<Record<string, 1 | -1>> = { ArrowRight: 1, ArrowLeft: -1 };

/** Gives a program the Left and Right arrows ahead of the viewer. `move` answers whether it took the key. */
export function takeArrowKeys(move: (by: 1 | -1) => boolean): void {
  const take = (event: KeyboardEvent) => {
    const by = STEPS[event.key];
    const inControl = event.target instanceof Element && event.target.closest('input, select, textarea, dialog');
    if (!by || inControl || isMenuOpen() || !move(by)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', take, true);
}
