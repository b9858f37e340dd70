// What the page and its service worker say to each other.

export const SHELL_CACHE_PREFIX = "tarkel-operations-shell-v";

/** The page asks, with a `cursor`, for the next files to be kept, and is answered on the port that it sends along. */
export const WARM_UP_BATCH = "tarkel-offline-ui-batch";
export const WARM_UP_BATCH_SIZE = 2;

/** The outbox lives in the page, so a worker that the platform wakes for this tag can only tell the pages to send. */
export const OUTBOX_SYNC_TAG = "pwa-outbox-sync";
export const FLUSH_OUTBOX = "pwa-flush-outbox";

export interface BatchReply {
  type: typeof WARM_UP_BATCH;
  cacheName: string;
  ok: boolean;
  total: number;
  nextCursor: number;
  done: boolean;
}
