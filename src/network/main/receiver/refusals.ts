/**
 * Images that came and were not kept, since their study has marks or the disk took no more: the study's row and the
 * viewers that show it say so.
 */
import { basename } from 'node:path';
import type { Program } from '../../../shell/main/program.ts';

/** A sender goes through its list image by image, and may begin again. */
const TOLD_AFTER_MS = 1000;

/** `listed` settles when the studies that have come so far are in the index. */
export function createRefusals(program: Program, listed: () => Promise<void>) {
  /** Their UIDs, by study. */
  const refused = new Map<string, Set<string>>();
  const untold = new Set<string>();

  async function tell(): Promise<void> {
    await listed();
    const studies = [...untold];
    untold.clear();
    const { bridge, windows } = program;
    for (const studyUid of studies) {
      program.studies.noteRefused(studyUid, refused.get(studyUid)?.size ?? 0);
      const { missing, cutOff, refused: count } = await program.studies.open(studyUid, true);
      for (const viewer of windows.viewers)
        if (!viewer.destroyed && windows.studiesOf(viewer).includes(studyUid))
          bridge.send(viewer, 'db.onGaps', studyUid, { missing, cutOff, refused: count });
    }
    bridge.broadcast('db.onChanged');
  }

  function tellSoon(studyUid: string): void {
    if (!untold.size) setTimeout(() => void program.work.track(tell()), TOLD_AFTER_MS);
    untold.add(studyUid);
  }

  return {
    note(studyUid: string, sopUid: string): void {
      const images = refused.get(studyUid) ?? new Set();
      refused.set(studyUid, images.add(sopUid));
      tellSoon(studyUid);
    },
    /** The study takes images again; a full disk may have taken some of them only. Gives whether none is missing now. */
    taken(studyUid: string, files: string[]): boolean {
      const images = refused.get(studyUid);
      if (!images) return true;
      for (const file of files) images.delete(basename(file, '.dcm'));
      if (images.size) tellSoon(studyUid);
      else refused.delete(studyUid);
      return images.size === 0;
    },
  };
}
