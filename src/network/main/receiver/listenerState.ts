import type { ListenerStatus } from '../../../base/records/network.ts';
import type { Listener } from '../dimse/listen.ts';

/** A dropped link or a refused image is news for a minute, not a state of the receiver. */
const NEWS_MS = 60_000;

/** One of the receiver's two ports, and what the doctor is told of it. */
export class ListenerState {
  listener: Listener | null = null;
  received = 0;
  error = '';
  private expiry?: NodeJS.Timeout;

  constructor(private readonly changed: () => void) {}

  get status(): ListenerStatus {
    return { running: this.listener !== null, error: this.error, received: this.received };
  }

  /** The error stays until another one comes or the port is started again. */
  setError(error: string): void {
    clearTimeout(this.expiry);
    if (error === this.error) return;
    this.error = error;
    this.changed();
  }

  /** The error goes by itself, as long as the port is open. */
  setPassingError(error: string): void {
    this.setError(error);
    this.expiry = setTimeout(() => this.listener && this.setError(''), NEWS_MS).unref();
  }

  close(): void {
    this.listener?.close();
    this.listener = null;
  }
}
