import { el } from '../dom.ts';

/** The text rests at its start and at its end. */
const HOLD_MS = 2000;
const PIXELS_PER_SECOND = 31;

/**
 * The words of a line that may be too narrow for them: a long text travels through once, so that it can be read to
 * its end. `isHeld` tells when it has to wait; `onMeasure` hears after each measurement whether the text can travel.
 */
export function createScrollingText(line: HTMLElement, isHeld: () => boolean, onMeasure: (canScroll: boolean) => void) {
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
  const words = el('span', { className: 'st-text' });
  const clip = el('span', { className: 'st-clip' }, words);
  line.replaceChildren(clip);
  let text = '';
  let scroll: Animation | undefined;
  let measuredFor = '';
  let pending = false;

  /** The scroll waits or goes on, as it has to now. */
  function hold(): void {
    if (!scroll || scroll.playState === 'finished') return;
    if (isHeld()) scroll.pause();
    else if (scroll.playState === 'paused') scroll.play();
  }

  function start(distance: number): void {
    const duration = 2 * HOLD_MS + (distance / PIXELS_PER_SECOND) * 1000;
    const away = `translateX(${-distance}px)`;
    scroll = words.animate(
      [
        { transform: 'none', offset: 0 },
        { transform: 'translateX(0)', offset: HOLD_MS / duration },
        { transform: away, offset: 1 - HOLD_MS / duration },
        { transform: away, offset: 1 },
      ],
      duration,
    );
    hold();
  }

  function stop(): void {
    scroll?.cancel();
    scroll = undefined;
  }

  function measure(): void {
    // The words fade out in the padding, so they come to rest before it.
    const width = clip.clientWidth - Number.parseFloat(getComputedStyle(clip).paddingRight);
    const distance = Math.max(0, words.offsetWidth - width);
    const long = width > 0 && distance > 1;
    const canScroll = long && !reducedMotion.matches;
    const key = JSON.stringify([width, distance, reducedMotion.matches, text]);
    if (key !== measuredFor) {
      measuredFor = key;
      stop();
      line.classList.toggle('st-long', long);
      if (canScroll) start(distance);
    }
    onMeasure(canScroll);
  }

  function requestMeasure(): void {
    if (pending) return;
    pending = true;
    requestAnimationFrame(() => {
      pending = false;
      measure();
    });
  }

  const sizes = new ResizeObserver(requestMeasure);
  sizes.observe(clip);
  sizes.observe(words);
  reducedMotion.addEventListener('change', requestMeasure);

  return {
    hold,
    set(next: string): void {
      text = next;
      stop();
      words.textContent = next;
      requestMeasure();
    },
    replay(): void {
      measuredFor = '';
      requestMeasure();
    },
  };
}
