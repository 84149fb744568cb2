/** Modes take the grid of viewports over for a while. Whoever needs the viewports for something else leaves them. */

export type ModeName = 'compare' | 'planes' | 'curved' | '3d' | 'mirror';

const modes = new Map<ModeName, () => void>();

/** `leave` is also called while the mode is off, and then does nothing. */
export function addMode(name: ModeName, leave: () => void): void {
  if (modes.has(name)) throw new Error(`The mode "${name}" is added twice`);
  modes.set(name, leave);
}

/** Leaves the named modes. One whose feature was never loaded can't be on. */
export function leaveModes(...names: [ModeName, ...ModeName[]]): void {
  for (const name of names) modes.get(name)?.();
}

/** Before the viewports are given to another study. */
export const leaveEveryMode = (): void => leaveModes('3d', 'curved', 'compare', 'planes', 'mirror');
