/** Which things the viewports do together. */

import { LINK_KINDS, type LinkKind } from '../../../base/records/monitors.ts';
import { app } from '../../display/app.ts';
import { cursorOn } from '../../display/frame/cursor.ts';

export const isLinked = (kind: LinkKind): boolean => (kind === 'slices' ? app.sync : app.link[kind]);

export const linkedKinds = (): LinkKind[] => LINK_KINDS.filter(isLinked);

/** The 3D cursor links viewports too. */
export const hasWindowLink = (): boolean => linkedKinds().length > 0 || cursorOn();
