/** What the shell and its own script in each page say to each other. */

export interface MenuView {
  label: string;
  items: ItemView[];
}

export interface ItemView {
  /** Absent for a separator. */
  label?: string;
  /** As the menu shows it: "Ctrl+Shift+O". */
  keyText?: string;
  key?: KeyCombination;
}

/** A physical key with exactly these modifiers. */
export interface KeyCombination {
  code: string;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  meta: boolean;
}

/** What the shell asks of the page's script. */
export interface PageServices {
  setMenu(menu: MenuView[]): void;
  openMenu(index: number, x: number, y: number): void;
  writeText(text: string, html?: string): Promise<void>;
  /** False when the bytes, in Base64, are no picture. */
  writePicture(png: string): Promise<boolean>;
  readText(): Promise<string>;
  readHtml(): Promise<string>;
  showNotification(id: number, title: string, body: string): void;
  closeNotification(id: number): void;
}

/** What the page's script tells the shell. */
export interface PageNews {
  /** The script of a new page runs and has no menu yet. */
  started: [];
  menuItem: [menu: number, item: number];
  notificationClick: [id: number];
}

export type TellShell = <K extends keyof PageNews>(name: K, ...values: PageNews[K]) => void;
