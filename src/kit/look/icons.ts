import help from 'lucide-static/icons/circle-question-mark.svg';
import theme from 'lucide-static/icons/contrast.svg';
import database from 'lucide-static/icons/database.svg';
import files from 'lucide-static/icons/files.svg';
import folder from 'lucide-static/icons/folder-open.svg';

const ICONS = { database, files, folder, help, theme };
export type IconName = keyof typeof ICONS;

/** Draws every icon of the markup: <span class="icon" data-icon="folder"></span>. */
export function drawIcons(root: ParentNode = document): void {
  for (const place of root.querySelectorAll<HTMLElement>('.icon[data-icon]')) {
    place.innerHTML = ICONS[place.dataset.icon as IconName];
    place.ariaHidden = 'true';
  }
}
