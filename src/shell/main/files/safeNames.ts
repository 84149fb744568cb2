/** Makes a text usable as one file or folder name on every system. */
export function fileSafe(text: unknown, length = 60): string {
  const name = String(text ?? '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what no file name may hold.
    .replace(/[/\\:*?"<>|\u0000-\u001f]+/g, '_')
    .replace(/^[\s.]+/, '')
    .slice(0, length)
    // The cut may have split a character of two code units.
    .replace(/[\ud800-\udbff]$/, '')
    // Windows drops blanks and dots from the end of names, and the file would not be found again.
    .replace(/[\s.]+$/, '')
    // There they name devices, whatever their ending is.
    .replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$&_');
  return name || /* no-i18n */ 'без_имени';
}

/** One single-quoted PowerShell string. PowerShell takes the typographic quotes for plain ones. */
export function psQuote(text: string): string {
  return `'${text.replace(/['\u2018-\u201b]/g, '$&$&')}'`;
}
