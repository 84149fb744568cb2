import type { Page } from 'puppeteer-core';

export interface StageOptions {
  width?: number;
  height?: number;
  scale?: number;
  /** What requests give, by their name in the bridge's contract; { fails: text } makes one fail. */
  answers?: Record<string, unknown>;
  /** Preferences in the window storage. */
  storage?: Record<string, string>;
}

export interface Stage {
  page(name: string, options?: StageOptions): Promise<Page>;
  closePages(): Promise<void>;
  close(): Promise<void>;
}

/** Browser flags for tests that open ordinary windows. */
export const LIGHT_WINDOWS: string[];

export function openStage(): Promise<Stage>;

/** The stand-in's side of a page, as scripts evaluated in the page see it. */
declare global {
  var stage: {
    calls: [name: string, ...args: unknown[]][];
    send(name: string, ...values: unknown[]): void;
  };
}
