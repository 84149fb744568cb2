/** False for an empty name and for what removing the identity puts in place of one. */
export function hasRecordedName(name: string): boolean {
  return !/^(ANON|ANONYMI[SZ]ED|DE[- ]?IDENTIFIED)?$/i.test(name.trim());
}

/* no-i18n */ const PLACEHOLDER_BEGINNING = /^(anon|анон|обезлич|unknown|неизвест|без имени|unnamed|redacted)/i;
/* no-i18n */ const PLACEHOLDER = /^(patient|пациент|n\/?a|null|none|0+|[^\p{L}\p{N}]*)$/iu;

/** What stands for the name or the ID of somebody whom nobody knows, or who is not to be known. */
export function isPlaceholder(text: string): boolean {
  const written = text.trim();
  return PLACEHOLDER_BEGINNING.test(written) || PLACEHOLDER.test(written);
}
