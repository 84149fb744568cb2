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
  list: { version: string; public?: string; items: string[] }[];
}

/** The remote control file's word on whether the program may open. */
export type ControlStatus =
  | { state: 'ok'; message?: string; messageId?: string }
  | { state: 'blocked'; text: string; installId: string }
  | { state: 'update'; text: string; version: string; min: string };

export type StartState = ControlStatus | { state: 'lang' };

export interface UpdateState {
  state: 'none' | 'downloading' | 'ready' | 'error' | (string & {});
  version?: string;
  /** The new version as the doctor will know it. */
  label?: string;
  percent?: number;
  /** A disk image that the doctor opens by hand. */
  manual?: boolean;
  stage?: 'check' | 'download' | 'open' | (string & {});
}

/** The settings of the problem reports. */
export interface SupportInfo {
  /** Reports failures by itself unless this is false. */
  autoErrors?: boolean;
}

export interface UsageInfo {
  /** The doctor agreed to share how the program is used. */
  share: boolean;
}

export type LanguageCode = 'ru' | 'en' | 'ka';
export type ContactKey = 'site' | 'help' | 'mail' | 'messenger';
export type LegalDocument = 'license' | 'privacy' | 'act';
