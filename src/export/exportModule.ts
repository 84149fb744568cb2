/** `Export` as the database window and the viewers both have it. The dialog is loaded when it is first opened. */
import { provide } from '../kit/registry.ts';
import type { Viewport } from '../viewer/display/viewport.ts';
import type { ExportSource } from './dialog/source.ts';
import type { StudyToExport } from './severalStudies.ts';

export interface StudyContext {
  studies: StudyToExport[];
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
    Export: typeof Export;
  }
}

type SourceOf = (context: ViewportContext) => Promise<ExportSource> | undefined;

let loaded: typeof import('./dialog/exportDialog.ts') | undefined;
let sourceOf: SourceOf | undefined;

async function open(context: StudyContext | ViewportContext): Promise<void> {
  const frozen = 'vp' in context ? sourceOf?.(context) : undefined;
  loaded ??= await import('./dialog/exportDialog.ts');
  const source = 'vp' in context ? await frozen : loaded.studySource(context);
  if (source) loaded.openExportDialog(source);
}

export const Export = {
  /** Does nothing while an export of this window runs. */
  open: (context: StudyContext | ViewportContext): void => void open(context),
  /** An export that runs goes on. */
  close: (): void => loaded?.closeExportDialog(),
};

/** A viewer gives `viewportSource`, which freezes what a viewport shows; nothing when it shows nothing. */
export function provideExport(viewportSource?: SourceOf): void {
  sourceOf = viewportSource;
  provide('Export', Export);
}
