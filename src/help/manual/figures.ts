/** The figures of a chapter: steps that play while they are in view, and the recording. */

const STEP_MS = 6500;
/**
 * Serves both as the observer's threshold and as the test in onVisibility. With different values
 * the callback might not come when the test changes its answer.
 */
const SHARE_IN_VIEW = 0.4;

export function bindStepFigure(figure: HTMLElement): void {
  const pictures = [...figure.querySelectorAll('.stage img')];
  const steps = [...figure.querySelectorAll('.steps li')];
  const bar = figure.querySelector<HTMLElement>('.bar > *')!;
  // With a single picture or reduced motion the steps do not advance by themselves. The bar still
  // fills, and a click on a step still works.
  const plays = pictures.length > 1 && !matchMedia('(prefers-reduced-motion: reduce)').matches;
  let current = 0;
  let start = performance.now();
  let inView = false;
  let seen = false;

  // Restarts the clock too, so a clicked step gets its full time.
  function show(step: number): void {
    current = step;
    start = performance.now();
    for (const list of [pictures, steps]) for (const [i, one] of list.entries()) one.classList.toggle('on', i === step);
  }

  function onFrame(): void {
    requestAnimationFrame(onFrame);
    const now = performance.now();
    // A step gets its whole time again when the figure returns.
    if (!inView) {
      start = now;
      return;
    }
    // Capped at 1, so the bar stops at full width: 3250 ms give 50%. A late frame lands on exactly
    // 1, which the next line relies on.
    const elapsed = Math.min(1, (now - start) / STEP_MS);
    bar.style.width = `${elapsed * 100}%`;
    if (elapsed === 1 && plays) show((current + 1) % pictures.length);
  }

  function onVisibility(entries: IntersectionObserverEntry[]): void {
    // Several changes can arrive in one call, and the last is the newest.
    inView = entries.at(-1)!.intersectionRatio >= SHARE_IN_VIEW;
    figure.dataset.vis = inView ? '1' : '';
    // Marks the first picture and step when the figure first comes into view. Later returns keep
    // the step reached.
    if (inView && !seen) show(0);
    seen ||= inView;
  }

  for (const [i, step] of steps.entries()) step.addEventListener('click', () => show(i));
  new IntersectionObserver(onVisibility, { threshold: SHARE_IN_VIEW }).observe(figure);
  requestAnimationFrame(onFrame);
}

/**
 * Swaps the still picture for the recording and back. The button's aria-pressed holds the state,
 * so there is no second flag to keep in step.
 */
export function bindClipFigure(figure: HTMLElement): void {
  const picture = figure.querySelector('img')!;
  const button = figure.querySelector('button')!;
  const poster = picture.getAttribute('src')!;
  const playLabel = button.textContent;
  const isPlaying = () => button.getAttribute('aria-pressed') === 'true';

  function setPlaying(playing: boolean): void {
    picture.src = playing ? picture.dataset.recording! : poster;
    button.setAttribute('aria-pressed', String(playing));
    button.textContent = playing ? button.dataset.stop! : playLabel;
  }

  button.addEventListener('click', () => setPlaying(!isPlaying()));
  // A recording that fails to load gives way to the still picture. An error of the still picture
  // itself is ignored, which prevents an endless loop.
  picture.addEventListener('error', () => isPlaying() && setPlaying(false));
}
