/*
 * Offers the support dialog through the registry, a command and a request from the main process,
 * all with one function that loads the dialog's module when first needed. It also logs unhandled
 * rejections that touch the page's own scripts.
 */
import { addCommands } from '../../kit/commands/commands.ts';
import { provide } from '../../kit/registry.ts';

const MOST_FRAMES = 4;
/**
 * Splits a frame ending in "assets/main.js:10:5)" after its last slash, so only "main.js:10:5" is
 * kept as the place.
 */
const FRAME = /(https?:\/\/[^\s()]+\/)([\w.-]+\.js:\d+:\d+)\)?$/;

/** The places in the page's own scripts that a stack passes through. */
function ownFrames(stack: string, origin: string): string[] {
  return stack
    .split('\n')
    .slice(1)
    .flatMap((line) => {
      // A line that doesn't match gives no folder and is dropped. The slash after the origin keeps
      // port 80 from matching 8080.
      const [, folder, place] = FRAME.exec(line.trim()) ?? [];
      return folder?.startsWith(`${origin}/`) ? [place!] : [];
    })
    .slice(0, MOST_FRAMES);
}

/** Warnings reach the support log. */
function tellRejections(): void {
  addEventListener('unhandledrejection', ({ reason }) => {
    const frames = typeof reason?.stack === 'string' ? ownFrames(reason.stack, location.origin) : [];
    if (frames.length) console.warn(`Promise: ${frames.join(' ← ')}`);
  });
}

export function startSupport(window: 'database' | 'viewer'): void {
  const label = window === 'viewer' ? /* no-i18n */ 'просмотр' : /* no-i18n */ 'база';
  const open = () => void import('./supportDialog.ts').then(({ openSupportDialog }) => openSupportDialog(label));
  provide('Support', { open });
  addCommands({
    support: {
      name: 'Поддержка',
      entry: () => 'Поддержка: сообщить о проблеме',
      hint: 'Сообщить о проблеме',
      icon: 'support',
      run: open,
    },
  });
  api.support.onOpen(open);
  tellRejections();
}
