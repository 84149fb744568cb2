/**
 * Passes text, HTML and PNG pictures between the page's script and the system clipboard; when the
 * browser refuses access, the returned promise rejects.
 */
export async function writeText(text: string, html?: string): Promise<void> {
  if (html === undefined) return navigator.clipboard.writeText(text);
  const forms = { 'text/plain': text, 'text/html': html };
  return navigator.clipboard.write([new ClipboardItem(forms)]);
}

export async function writePicture(png: string): Promise<boolean> {
  // `atob` gives one character for each byte, so the character codes, 0 to 255, are the picture's
  // bytes.
  const picture = new Blob([Uint8Array.from(atob(png), (character) => character.charCodeAt(0))], { type: 'image/png' });
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
    return true;
  } catch (error) {
    // The bytes make no picture; any other error is a failure of the clipboard.
    if ((error as Error).name === 'DataError') return false;
    throw error;
  }
}

export const readText = () => navigator.clipboard.readText();

export async function readHtml(): Promise<string> {
  const item = (await navigator.clipboard.read()).find(({ types }) => types.includes('text/html'));
  // A clipboard without HTML gives an empty text, not an error.
  return item ? (await item.getType('text/html')).text() : '';
}
