import { byId, el } from './dom.ts';
import { provide } from './registry.ts';

/** The window's one display of long work. Work reports under an id; the display shows one task at a time. */
export interface ProgressDisplay {
  /** Starts or updates a task; `total` 0 means that nobody knows the total. */
  set(id: string, label: string, done?: number, total?: number, text?: string): void;
  /** Ends a running task. Without a running task of this id nothing happens. */
  finish(id: string, text?: string, error?: boolean): void;
}

declare module './registry.ts' {
  interface PageModules {
    Progress: ProgressDisplay;
  }
}

interface Task {
  label: string;
  text: string;
  /** 0 to 1, or null without a total. */
  share: number | null;
  started: number;
  result: 'none' | 'done' | 'failed';
}

/** Work that ends sooner than this leaves no result behind. */
const QUICK_MS = 700;
const RESULT_MS = 2500;
const FAILURE_MS = 8000;

export function startProgress(): ProgressDisplay {
  const place = byId('progress');
  const label = el('b');
  const info = el('span', { className: 'quiet' });
  const bar = el('progress');
  place.append(label, info, bar);
  const tasks = new Map<string, Task>();

  function render(): void {
    const list = [...tasks.values()];
    const shown =
      list.findLast((task) => task.result === 'failed') ??
      list.findLast((task) => task.result === 'none') ??
      list.at(-1);
    place.hidden = !shown;
    if (!shown) return;
    label.textContent = shown.label;
    info.textContent = shown.text;
    place.title = `${shown.label} · ${shown.text}`;
    place.classList.toggle('failed', shown.result === 'failed');
    bar.hidden = shown.result !== 'none';
    if (shown.share === null) bar.removeAttribute('value');
    else bar.value = shown.share;
  }

  const display: ProgressDisplay = {
    set(id, label, done = 0, total = 0, text = '') {
      const running = tasks.get(id);
      const started = running?.result === 'none' ? running.started : Date.now();
      if (running?.result !== 'none') tasks.delete(id);
      tasks.set(id, { label, text, share: total ? done / total : null, started, result: 'none' });
      render();
    },
    finish(id, text = 'готово', error = false) {
      const task = tasks.get(id);
      if (task?.result !== 'none') return;
      const remove = () => {
        if (tasks.get(id) === task) tasks.delete(id);
        render();
      };
      if (!error && Date.now() - task.started < QUICK_MS) return remove();
      Object.assign(task, { text, result: error ? 'failed' : 'done' });
      setTimeout(remove, error ? FAILURE_MS : RESULT_MS);
      render();
    },
  };
  provide('Progress', display);
  return display;
}
