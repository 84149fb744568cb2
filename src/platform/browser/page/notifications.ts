/*
 * Shows the shell's notifications without sound and keeps each under its id until it closes, so
 * that the shell can close it and hear of a click.
 */
import type { TellShell } from './messages.ts';

export function createNotifications(tellShell: TellShell) {
  const shown = new Map<number, Notification>();
  return {
    showNotification(id: number, title: string, body: string): void {
      const notification = new Notification(title, { body, silent: true });
      notification.onclick = () => {
        tellShell('notificationClick', id);
        notification.close();
      };
      notification.onclose = () => shown.delete(id);
      shown.set(id, notification);
    },
    closeNotification: (id: number) => shown.get(id)?.close(),
  };
}
