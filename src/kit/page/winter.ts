import { followPref, loadPref } from '../preferences/preferences.ts';

/** From 1 December to 14 January. */
export function winterSeason(date = new Date()): boolean {
  const month = date.getMonth();
  return month === 11 || (month === 0 && date.getDate() <= 14);
}

/** Puts the winter hat on the program's name, or takes it off. */
function applyWinter(): void {
  const choice = loadPref('qz_winter', 'auto');
  document.documentElement.classList.toggle('qz-winter', choice === 'on' || (choice === 'auto' && winterSeason()));
}

export const followWinter = () => followPref('qz_winter', applyWinter);
