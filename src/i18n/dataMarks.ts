/** Unicode's marks around a foreign part of a text. They have no width on the screen. */
export const DATA_MARKS = ['\u2068', '\u2069'] as const;
