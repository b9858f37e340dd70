/** Where the device's outbox lies. The sign-in page needs to know it too, without the outbox. */
export const OUTBOX_DATABASE = "tarkel-operations-offline";
export const OUTBOX_STORE = "outbox";
export const SNAPSHOT_STORE = "snapshots";
/** The channel on which every tab that has written there says so. */
export const OUTBOX_WRITES = "tarkel-outbox-writes";
