import type { Viewport } from './viewport.ts';

/** What one module remembers about each viewport, from one call to the next. */
export function perViewport<T>(make: () => T): (viewport: Viewport) => T {
  const all = new WeakMap<Viewport, { kept: T }>();
  return (viewport) => {
    const found = all.get(viewport) ?? { kept: make() };
    all.set(viewport, found);
    return found.kept;
  };
}
