import { el } from './dom.ts';

/** Text that is dragged into a text field is the field's. */
const isForField = ({ target, dataTransfer }: DragEvent): boolean =>
  !dataTransfer?.types.includes('Files') && (target as Element).matches?.(':read-write');

/**
 * Takes files, folders and archives dropped anywhere on the window and gives their paths. While one drop
 * is being handled the next is refused.
 */
export function acceptDrops(hint: string, handle: (paths: string[], event: DragEvent) => Promise<void>): void {
  const cover = el('div', { className: 'drop-hint', hidden: true }, hint);
  document.body.append(cover);
  let busy = false;

  addEventListener('dragover', (event) => {
    if (isForField(event)) return;
    event.preventDefault();
    const files = event.dataTransfer?.types.includes('Files') ?? false;
    if (event.dataTransfer) event.dataTransfer.dropEffect = busy || !files ? 'none' : 'copy';
    cover.hidden = busy || !files;
  });
  addEventListener('dragleave', (event) => {
    if (!event.relatedTarget) cover.hidden = true;
  });
  addEventListener('drop', async (event) => {
    if (isForField(event)) return;
    event.preventDefault();
    cover.hidden = true;
    if (busy) return;
    busy = true;
    try {
      const files = [...(event.dataTransfer?.files ?? [])];
      const paths = (await Promise.all(files.map((file) => api.pathFor(file)))).filter(Boolean);
      if (paths.length) await handle(paths, event);
    } finally {
      busy = false;
    }
  });
}
