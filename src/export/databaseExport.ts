/** Export and patient media in the database window. */
import { provide } from '../kit/registry.ts';
import { provideExport } from './exportModule.ts';

declare module '../kit/registry.ts' {
  interface PageModules {
    /** Discs and sticks for patients. */
    Burn: { open(): void };
  }
}

export function startDatabaseExport(): void {
  provideExport();
  provide('Burn', {
    open: () => void import('./media/mediaDialog.ts').then(({ openMediaDialog }) => openMediaDialog()),
  });
}
