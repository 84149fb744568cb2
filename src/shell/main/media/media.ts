/*
 * Connects the volume watch with the program's windows. A find goes to one window and a removal to
 * all of them; a page then sends the number back to get the files or a system notification, and
 * the watch turns it into the root folder. One notification is held at a time.
 */
import type { Notification } from '../../../platform/types.ts';
import type { Media, Program } from '../program.ts';
import { holdsDicom } from './dicomLook.ts';
import { createMediaWatch } from './mediaWatch.ts';
import { listVolumes, volumeName } from './volumes.ts';

/** Offers studies on sticks and discs to the window in front; pages learn a volume's number and name only. */
export function createMedia(program: Program): Media {
  const { platform, bridge } = program;
  let notification: Notification | null = null;

  const watch = createMediaWatch({
    listVolumes: () => listVolumes(platform.system),
    holdsDicom,
    nameOf: (root) => volumeName(platform.system, root),
    onFound(media) {
      // A find made while locked is not offered later: the watch reports a volume once, until it
      // is plugged in anew.
      if (program.state.locked) return;
      const own = program.windows.own();
      // The focused window comes first, then the database window, then whichever own window is
      // listed first.
      const front = own.find((window) => window.focused) ?? program.windows.database ?? own[0];
      if (front) bridge.send(front, 'media.onFound', media);
    },
    onGone(media) {
      notification?.close();
      notification = null;
      bridge.broadcast('media.onGone', media);
    },
  });

  bridge.handle('media.files', (_source, id) => {
    // The number comes from a page and may be outdated; a volume that is gone yields an empty
    // list.
    const volume = watch.get(id);
    return volume ? program.intake.expandPaths([volume.root]) : [];
  });

  bridge.handle('media.notify', ({ window }, id) => {
    const volume = watch.get(id);
    if (!volume) return false;
    notification?.close();
    // The name goes in through a function because replace would read signs such as $& in a plain
    // string as patterns.
    notification = platform.notify({
      title: program.language.T('На носителе «{0}» есть исследования').replace('{0}', () => volume.name),
      body: program.language.T('Нажмите, чтобы открыть Quillora и скопировать их в базу.'),
      onClick() {
        // The window that asked may have been closed before the click.
        if (window.destroyed) return;
        if (window.minimised) window.restore();
        window.show();
        window.focus();
      },
    });
    return notification !== null;
  });

  return { start: watch.start, rootOf: (id) => watch.get(id)?.root };
}
