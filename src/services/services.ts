/** What the database window and the viewers show of the maker's services. */
import './services.css';
import { startDeveloperMessage } from './developerMessage.ts';
import { startSupport } from './support/support.ts';
import { startUpdateBar } from './updateBar.ts';

export function startServices(window: 'database' | 'viewer'): void {
  startUpdateBar();
  startDeveloperMessage();
  startSupport(window);
}
