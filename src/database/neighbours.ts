/** Windows of the database that are built by others. Their buttons are offered as soon as they are there. */
import type { ListedStudy } from './list/listedStudy.ts';

declare module '../kit/registry.ts' {
  interface PageModules {
    /** Searching a PACS, fetching from it and sending to it. */
    Pacs: {
      open(tab?: 'find' | 'nodes'): void;
      nodes(): { id: string; name: string }[];
      findPatient(study: ListedStudy): void;
      /** `what` names what is sent. */
      send(nodeId: string, files: string[], what: string): void;
    };
    /** The settings of the DICOM receiver. */
    Receiver: { open(): void };
    WhatsNew: {
      /** Also when the doctor has seen the news. */
      open(): void;
      howToStart(): void;
    };
  }
}
