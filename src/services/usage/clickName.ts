const CONTROL = '.menu-item, [data-tool], [data-command], button, select';

function entryName(entry: HTMLElement): string {
  const id = entry.dataset.id ?? '';
  // The id of a row that names a series, a study or a node ends with what was recorded for it.
  const own = entry.querySelector('.no-i18n') ? id.split(':').slice(0, -1).join(':') : id;
  return `${entry.classList.contains('disabled') ? 'grey' : 'menu'}:${own}`;
}

/** What a click hit, by the identifiers that controls carry and never by their texts. Empty when it has no name. */
export function clickName(target: Element): string {
  const control = target.closest<HTMLElement>(CONTROL);
  if (!control) return target.closest('.toolbar, header, .vp-head') ? 'miss' : '';
  if (control.matches('.menu-item')) return entryName(control);
  const { tool, command, action, a } = control.dataset;
  if (tool) return `tool:${tool}`;
  const id = control.id || command || action || a;
  return id ? `btn:${id}` : '';
}
