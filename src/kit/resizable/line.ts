import { el } from '../dom.ts';

interface Pull {
  /** Called with the first movement; gives what follows the pointer, told how far it is from the press. */
  begin(): (distance: number) => void;
  end(): void;
  /** A double click. */
  reset(): void;
}

/** The click that ends a pull must not press or sort what lies under the pointer. */
function swallowClick(): void {
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('click', swallow, true);
  setTimeout(() => removeEventListener('click', swallow, true));
}

/** A line to pull with the mouse. */
export function createLine(className: string, title: string, { begin, end, reset }: Pull): HTMLElement {
  const line = el('div', {
    className: `pull-line ${className}`,
    title,
    role: 'separator',
    ariaOrientation: 'vertical',
  });

  line.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    press.preventDefault();
    press.stopPropagation();
    let follow: ((distance: number) => void) | undefined;
    const marks = [line, document.documentElement] as const;
    for (const mark of marks) mark.classList.add('pulling');

    const move = ({ clientX }: PointerEvent) => {
      if (!follow && clientX === press.clientX) return;
      follow ??= begin();
      follow(clientX - press.clientX);
    };
    const release = () => {
      removeEventListener('pointermove', move);
      removeEventListener('pointerup', release);
      removeEventListener('pointercancel', release);
      for (const mark of marks) mark.classList.remove('pulling');
      swallowClick();
      if (follow) end();
    };
    addEventListener('pointermove', move);
    addEventListener('pointerup', release);
    addEventListener('pointercancel', release);
  });
  line.addEventListener('click', (event) => event.stopPropagation());
  line.addEventListener('dblclick', (event) => {
    event.stopPropagation();
    reset();
  });
  return line;
}
