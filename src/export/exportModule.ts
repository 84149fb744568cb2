/** `Export` as the database window and the viewers both have it. The dialog is loaded when it is first opened. */
import type { StudyListEntry } from '../base/records/studies.ts';
import { provide } from '../kit/registry.ts';
import type { Viewport } from '../viewer/display/viewport.ts';
import type { ExportSource } from './dialog/source.ts';

export interface StudyContext {
  study: Pick<StudyListEntry, 'patientName' | 'date' | 'desc'>;
  files: string[];
  /** Switches de-identification; without it the doctor's last choice stands. */
  anonymize?: boolean;
}

export interface ViewportContext {
  vp: Viewport;
  /** Opened for a part of the series. */
  range?: boolean;
}

declare module '../kit/registry.ts' {
  interface PageModules {
    Export: {
      /** Does nothing while an export of this window runs. */
      open(context: StudyContext | ViewportContext): void;
      /** An export that runs goes on. */
      close(): void;
    };
  }
}

/** A viewer gives `sourceOf`, which freezes what a viewport shows; nothing when it shows nothing. */
export function provideExport(sourceOf?: (context: ViewportContext) => Promise<ExportSource> | undefined): void {
  let loaded: typeof import('./dialog/exportDialog.ts') | undefined;

  async function open(context: StudyContext | ViewportContext): Promise<void> {
    const frozen = 'vp' in context ? sourceOf?.(context) : undefined;
    loaded ??= await import('./dialog/exportDialog.ts');
    const source = 'vp' in context ? await frozen : loaded.studySource(context);
    if (source) loaded.openExportDialog(source);
  }

  provide('Export', { open: (context) => void open(context), close: () => loaded?.closeExportDialog() });
}
