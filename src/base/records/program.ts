/** What the program knows of its own setup, as the preferences show it. */
export interface AppInfo {
  version: string;
  codename: string;
  publicVersion: string;
  shell: string;
  engine: string;
  runtime: string;
  os: string;
  arch: string;
  userData: string;
  docs: string;
  db: string;
  inbox: string;
  net: { enabled: boolean; aeTitle: string; port: number };
  pacs: number;
  installId: string;
  uiZoom: number;
  updates: string;
}

export interface ArchiveProgress {
  name: string;
  /** Files unpacked so far; absent on an error. */
  done?: number;
  finished?: true;
  error?: string;
}

export interface FoundMedia {
  id: number;
  name: string;
}

export interface ReleaseNotes {
  version: string;
  codename: string;
  publicVersion: string;
  /** Newest first. */
  list: { version: string; public?: string; items: string[] }[];
  /** A test run, in which no card comes up unasked. */
  quiet?: true;
}

/** The remote control file's word on whether the program may open. */
export type ControlStatus =
  | { state: 'ok'; message?: string; messageId?: string }
  | { state: 'blocked'; text: string; installId: string }
  | { state: 'update'; text: string; version: string; min: string };

export type StartState = ControlStatus | { state: 'lang' };

export interface UpdateState {
  state: 'none' | 'checking' | 'available' | 'downloading' | 'ready' | 'error';
  version?: string;
  /** The new version as the doctor will know it. */
  label?: string;
  percent?: number;
  /** A disk image that the doctor opens by hand. */
  manual?: boolean;
  stage?: 'check' | 'download' | 'open';
  /** No server answered the check. */
  offline?: boolean;
  /** The server was asked and has nothing newer for this computer. */
  latest?: boolean;
  /** This copy has no server to ask. */
  off?: boolean;
  /** Of the disk image. */
  url?: string;
  size?: number;
  sha256?: string;
}

/** The settings of the problem reports. */
export interface SupportInfo {
  /** How to reach the doctor, as it was last sent. */
  contact: string;
  /** Failures are reported without asking. */
  autoErrors: boolean;
  logLines: number;
  version: string;
}

export const PROBLEM_KINDS = ['bug', 'question', 'idea'] as const;
export const PROBLEM_LIMITS = { text: 2000, contact: 120 };

export interface ProblemReportRequest {
  kind: (typeof PROBLEM_KINDS)[number];
  text: string;
  contact: string;
  attachLog: boolean;
  autoErrors: boolean;
  /** The kind of window, never its title: that may name a patient. */
  window: string;
}

/** `id` is the number that the maker gave the report; `error` is a text for the doctor. */
export type ProblemReportAnswer = { ok: true; id: string | number } | { error: string };

export interface UsageInfo {
  /** The doctor agreed to share how the program is used. */
  share: boolean;
  /** Nothing is chosen yet, and the question may be asked. */
  ask: boolean;
}

/** `ms` is the pause before an action or the length of a slow moment; the window is a viewer ("v") or any other. */
export type UsageEvent = [name: string, ms: number, pointerTravel: number, window: 'v' | 'b'];

export type LanguageCode = 'ru' | 'en' | 'ka';
export type ContactKey = 'site' | 'help' | 'mail' | 'messenger';
export type LegalDocument = 'license' | 'privacy' | 'act';
