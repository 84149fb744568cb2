/** Follows the mouse anywhere in the window from a press until it is let go. */
export function followMouse(press: MouseEvent, move: (event: MouseEvent) => void): void {
  press.preventDefault();
  addEventListener('mousemove', move);
  addEventListener('mouseup', () => removeEventListener('mousemove', move), { once: true });
}
