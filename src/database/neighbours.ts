/** Windows of the database that are built by others. Their buttons are offered as soon as they are there. */
export {};

declare module '../kit/registry.ts' {
  interface PageModules {
    WhatsNew: {
      /** Also when the doctor has seen the news. */
      open(): void;
      howToStart(): void;
    };
  }
}
