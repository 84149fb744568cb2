/* no-i18n-file */

/** What the panel warns of goes into the report with the numbers, as one line. */
export const doubtLines = (warnings: readonly string[]): string[] =>
  warnings.length ? [`Требует проверки: ${warnings.join(' ')}`] : [];
