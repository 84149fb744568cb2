/**
 * Each check gives one line per fault, and an empty list when it finds none.
 */
export function unknownLabels(): string[];
export function brokenLinks(): string[];
export function malformedChapters(): string[];
