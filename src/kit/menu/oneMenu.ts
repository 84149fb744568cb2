/** Only one menu is open at a time. Each kind tells here how it closes, and closes all before it opens. */
const closings: (() => void)[] = [];

export function addMenuKind(close: () => void): void {
  closings.push(close);
}

export function closeMenus(): void {
  for (const close of closings) close();
}
