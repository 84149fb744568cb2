/** Drawings for the rows of the panel's menus. */
const PAGE = '<path d="M6 3h8l4 4v14H6zM14 3v4h4"/>';

export const MENU_ICONS = {
  tpl: `${PAGE}<path d="M9 12h6M9 16h6"/>`,
  word: `${PAGE}<path d="m8.5 11.5 1.5 6 2-4.5 2 4.5 1.5-6"/>`,
  local: '<rect x="3" y="4" width="18" height="12" rx="1.5"/><path d="M12 16v4M8 20h8"/>',
  frames: '<rect x="3" y="4" width="18" height="16" rx="2"/><path d="m3 17 5-6 4 4 3-3 6 6"/>',
  note: '<rect x="5" y="3" width="14" height="18" rx="2"/><path d="M9 8h6M9 12h6M9 16h4"/>',
  hist: '<circle cx="12" cy="12" r="8.5"/><path d="M12 7v5l3.5 2"/>',
  undo: '<path d="M9 5 4 10l5 5M4 10h10a5 5 0 0 1 0 10h-3"/>',
  back: '<path d="M5 4v5h5M5.5 8.5a8 8 0 1 1-1.3 5"/>',
  speech2: '<path d="M12 3v12M7.5 10.5 12 15l4.5-4.5M4 16v4h16v-4"/>',
  type: '<rect x="2.5" y="6" width="19" height="12" rx="2"/><path d="M7 10h.01M12 10h.01M17 10h.01M8 14h8"/>',
  restart: '<path d="M4 7h16M9 7V4h6v3M6 7l1 13h10l1-13M10 11v5M14 11v5"/>',
  full: '<rect x="3" y="4" width="18" height="16" rx="2"/><path d="M14 4v16"/>',
};
