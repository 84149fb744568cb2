/** The doctor's notes, key images and measurements of the open studies: kept on disk and shown in a panel. */

import './notes.css';
import { addCommands } from '../../kit/commands/commands.ts';
import { provide } from '../../kit/registry.ts';
import { viewerEvents } from '../display/events.ts';
import { hasUnsaved, mayClose } from './closing.ts';
import { jump } from './jump.ts';
import { isKey } from './keyImages.ts';
import { createPanel } from './panel.ts';
import { flush, loadStudies, receiveMonitorNotes, saveDerivedRegions, saveSoon, startSaving } from './saving.ts';
import { canKeepNotes, forgetClosed, keysOf, noteOf, notesFor } from './studyNotes.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    Notes: ReturnType<typeof createNotes>;
  }
}

function createNotes() {
  const { toggle, render, changed, toggleKey, findingShortcut, isOpen, keepName, tell } = createPanel();
  startSaving({ saved: tell, read: render, mayClose });
  viewerEvents.on('measurementsEdited', changed);

  return {
    loadStudies,
    receiveMonitorNotes,
    saveDerivedRegions,
    /** Saves what waits, with a name that is still being typed. Resolves to whether all of it is on disk. */
    flush(): Promise<boolean> {
      keepName();
      return flush();
    },
    hasUnsaved,
    mayClose,
    isKey,
    toggleKey,
    toggle,
    isOpen,
    render,
    jump,
    findingShortcut,
    keysOf,
    noteOf,
    addNote(studyUid: string, text: string): void {
      if (!canKeepNotes(studyUid)) return;
      const notes = notesFor(studyUid);
      notes.note = [notes.note.trim(), text.trim()].filter(Boolean).join('\n\n');
      render();
      saveSoon();
    },
  };
}

/** None until the viewer has started them. */
export let notes: ReturnType<typeof createNotes> | undefined;

export function startNotes(): void {
  const started = createNotes();
  notes = started;
  provide('Notes', started);
  viewerEvents.on('shownChanged', (now, before) => now.study === before.study || started.render());
  viewerEvents.on('studyClosed', forgetClosed);
  api.notes.onDerivedRegions((uid) => void receiveMonitorNotes(uid).catch(console.error));
  addCommands({
    notes: {
      name: 'Заметки',
      entry: () => 'Заметки и ключевые изображения',
      hint: 'Заметки и ключевые изображения',
      icon: 'note',
      on: started.isOpen,
      run: () => started.toggle(),
    },
    keyImage: { name: 'Ключевое изображение', run: () => started.toggleKey() },
  });
}
