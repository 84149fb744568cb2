/** The one line in which the window reports. */
let line: HTMLElement | null = null;

export function showStatus(text: string): void {
  line ??= document.getElementById('status');
  if (line && line.textContent !== text) line.textContent = text;
}
