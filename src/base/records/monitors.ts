/** What two paired viewer windows may share, in its fixed order. */
export const LINK_KINDS = ['slices', 'zoom', 'wl', 'mm'] as const;
export type LinkKind = (typeof LINK_KINDS)[number];

export interface MonitorState {
  paired: boolean;
  /** 0 when not paired. */
  pair: number;
  links: LinkKind[];
  secondary: boolean;
  /** More than one display is connected. */
  available: boolean;
}

export interface MonitorPacket {
  id: number;
  sequence: number;
  type: 'request' | 'view' | 'measure' | 'report' | 'notes';
  data?: unknown;
}

export interface MonitorRequest {
  files: string[];
  study: string;
  series: string;
  links: LinkKind[];
}
