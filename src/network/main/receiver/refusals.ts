/** Images that were not taken since their study has marks: its row and the viewers that show it say so. */
import type { Program } from '../../../shell/main/program.ts';

/** A sender goes through its list image by image, and may begin again. */
const TOLD_AFTER_MS = 1000;

export function createRefusals(program: Program) {
  /** Their UIDs, by study. */
  const refused = new Map<string, Set<string>>();
  const untold = new Set<string>();

  async function tell(): Promise<void> {
    const studies = [...untold];
    untold.clear();
    const { bridge, windows } = program;
    for (const studyUid of studies) {
      program.studies.noteRefused(studyUid, refused.get(studyUid)!.size);
      const { missing, cutOff, refused: count } = await program.studies.open(studyUid, true);
      for (const viewer of windows.viewers)
        if (!viewer.destroyed && windows.studiesOf(viewer).includes(studyUid))
          bridge.send(viewer, 'db.onGaps', studyUid, { missing, cutOff, refused: count });
    }
    bridge.broadcast('db.onChanged');
  }

  return {
    note(studyUid: string, sopUid: string): void {
      const images = refused.get(studyUid) ?? new Set();
      refused.set(studyUid, images.add(sopUid));
      if (!untold.size) setTimeout(() => void program.work.track(tell()), TOLD_AFTER_MS);
      untold.add(studyUid);
    },
    /** The study takes images again. */
    forget: (studyUid: string): void => void refused.delete(studyUid),
  };
}
