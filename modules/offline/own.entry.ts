// A photographer's own contacts and galleries without a network: loaded by the cabinet, and by the outbox itself.
import type { OwnOffline } from "../../contracts/own-offline";
import { defineEntry } from "../../lib/define-entry";
import { acknowledged, confirmed, verify } from "./own/delivery";
import { authorityFor, enqueue, recoverProfile } from "./own/enqueue";
import { galleries } from "./own/galleries";
import { queueable } from "./own/queueable";
import { preload, read } from "./own/read";
import { rows, savedForScreen } from "./own/snapshots";

const own: OwnOffline = Object.freeze({
  read,
  saved: savedForScreen,
  enqueue,
  galleries,
  rows,
  recoverProfile,

  // What the outbox asks
  authorityFor,
  queueable,
  verify,
  acknowledged,
  confirmed,
  preload,
});

export default defineEntry({
  offersQuietly: ["ownOutboxHooks"],
  mount: () => ({ ownOutboxHooks: async () => own }),
});
