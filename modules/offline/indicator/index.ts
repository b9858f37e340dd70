// The cloud in the header and the chip under it: whether the server is reached, and what waits on the device.
import type { OutboxEntry } from "../../../contracts/outbox";
import { paced, warnOnFailure } from "../../../lib/async";
import { paintStatus } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { type KeptDraft, keptDrafts } from "../../../lib/net/kept-drafts";
import { fade } from "../fade";
import { actingRef } from "../outbox/fence";
import { mayRepeat } from "../outbox/may-repeat";
import { queueRecords, shownEntries } from "../outbox/queue";
import { flushQueue, retryFailed } from "../outbox/sending";
import { host, OFFLINE, refreshChip } from "../outbox/state";
import { storageStatus } from "../outbox/storage-status";
import { isInView, refreshConnectionCloud } from "./cloud";
import { type ChipFace, chipFace, type Standing } from "./wording";

const SYNCED_STAYS_MS = 2000;
/** Most saves have arrived by then, and end in words of their own. */
const SYNCING_SHOWS_AFTER_MS = 1000;

/** Held from the start: a cabinet that repaints the chip's place takes it out of the page until the next refresh. */
const chip = document.getElementById("pwaSyncChip");
const chipText = document.getElementById("pwaSyncChipText");

let refreshes = 0;
let syncingSince: number | undefined;
let hideTimer: ReturnType<typeof setTimeout> | undefined;
let isQueueDialogAskedFor = false;

const isFailed = ({ status }: OutboxEntry) => status === "failed";
/** It waits for a person, not for the network. */
const isStuck = ({ trouble }: KeptDraft) => trouble !== undefined;

/** A paused layer has no scope and so lists no commands, but their owner must still learn that they are kept. */
async function ownEntries(): Promise<OutboxEntry[]> {
  if (!OFFLINE.paused) return shownEntries();
  const actor = actingRef();
  return (await queueRecords()).filter(({ actorRef }) => actor && actorRef === actor);
}

function standingOf(entries: OutboxEntry[], announced?: Standing["activity"]): Standing {
  const { writeError, readError } = storageStatus();
  return {
    isOnline: navigator.onLine && !host().getState().offlineStartup,
    isPaused: OFFLINE.paused,
    count: entries.length + keptDrafts().length,
    failed: entries.filter(isFailed).length + keptDrafts().filter(isStuck).length,
    repeatable: entries.filter(mayRepeat).length,
    storageFailure: writeError ?? readError,
    activity: OFFLINE.syncing && entries.length ? "syncing" : announced,
  };
}

function drawChip(face: ChipFace | undefined): void {
  if (!chip) return;
  const place = host().getState().portalMode && document.querySelector("#portalRoot [data-sync-chip-place]");
  if (place && chip.parentElement !== place) place.prepend(chip);
  if (face) {
    for (const look of ["is-offline", "is-syncing", "is-failed", "is-synced"]) {
      chip.classList.toggle(look, look === face.look);
    }
    // What became of a write is told by its own screen.
    paintStatus(chipText, face.label, face.look === "is-failed" || face.look === "is-offline");
  }
  fade(chip, face !== undefined);
  if (face?.look === "is-synced") hideTimer = setTimeout(() => fade(chip, false), SYNCED_STAYS_MS);
}

/** A refusal has just come over the network, which may be gone by the time somebody taps. */
function fetchQueueDialog(): void {
  if (isQueueDialogAskedFor || !navigator.onLine) return;
  isQueueDialogAskedFor = true;
  void globals.renderWaitingActions?.(null);
}

async function refresh(announced?: Standing["activity"] | "storage-failed"): Promise<void> {
  const turn = ++refreshes;
  clearTimeout(hideTimer);
  // A read that fails announces itself as "storage-failed", and reading for that one would never end.
  const isUnreadable = announced === "storage-failed";
  const entries = isUnreadable ? [] : await ownEntries().catch(() => []);
  if (turn !== refreshes) return;
  const standing = standingOf(entries, isUnreadable ? undefined : announced);
  const cloud = refreshConnectionCloud(standing);
  const face = chipFace(standing, () => isInView(cloud));
  syncingSince = face?.look === "is-syncing" ? (syncingSince ?? performance.now()) : undefined;
  const early = syncingSince === undefined ? 0 : syncingSince + SYNCING_SHOWS_AFTER_MS - performance.now();
  if (chip?.hidden && early > 0) hideTimer = setTimeout(refreshChip, early);
  else drawChip(face);
  if (standing.failed) fetchQueueDialog();
}

async function onTap(): Promise<void> {
  const entries = await shownEntries().catch(() => undefined);
  if (!entries) return;
  refreshChip();
  if (OFFLINE.paused || !(entries.some(isFailed) || keptDrafts().some(isStuck))) return flushQueue();
  // Without a network a repeat would only turn the entry into a waiting one, which nobody can remove.
  if (navigator.onLine) await retryFailed();
  await globals.openDeviceQueue();
}

/** The newest announcement is the one that counts. */
let newest: Parameters<typeof refresh>[0];
const drawAgain = paced("[offline] the chip was not drawn", () => refresh(newest));

function redraw(announced?: typeof newest): void {
  newest = announced;
  drawAgain();
}

addEventListener("tarkel:outbox-status", ({ detail }) => redraw(detail.state));
addEventListener("tarkel:offline-access-paused", () => redraw());
// The cabinet's cloud has one place on a narrow screen and another on a wide one.
matchMedia("(max-width: 860px)").addEventListener("change", () => OFFLINE.initialized && redraw());
chip?.addEventListener("click", () => warnOnFailure("[offline] the queue was not sent", onTap));
