/*
 * Gives the network's dialogs one shared class, which the options can't replace.
 */
import { type LastingDialog, type LastingOptions, lastingDialog } from '../../kit/dialogs/lastingDialog.ts';
import './dialogs.css';

export const networkDialog = (options: Omit<LastingOptions, 'className'>): LastingDialog =>
  lastingDialog({ ...options, className: 'net-dialog' });
