/** What the script in each page tells of its window; sizes in the page's own pixels. */
export interface WindowReport {
  hasFocus: boolean;
  width: number;
  height: number;
  /** Changes with the window's bounds. */
  place: number[];
}
