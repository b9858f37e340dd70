/*
 * Keeps a table of object URLs, each with a guard and callbacks, and asks the guards every half
 * second while any URL is open. Every way of closing a copy, whether by timer, handle or page
 * event, ends in revokeWhere.
 */
import type { StoredFileHandle } from "../../../contracts/stored-files";
import { warnOnFailure } from "../../../lib/async";
import type { Guard } from "../operations/host";

const WATCH_MS = 500;

interface OpenCopy<Subject> {
  subject: Subject;
  valid: Guard;
  callbacks: (() => void)[];
}

/** The object URLs on the screen. Each is taken back as soon as its viewer may no longer see it. */
export function createOpenCopies<Subject>() {
  const copies = new Map<string, OpenCopy<Subject>>();
  let watch: ReturnType<typeof setInterval> | undefined;

  function revokeWhere(isOver: (copy: OpenCopy<Subject>) => boolean): void {
    for (const [url, copy] of copies) {
      if (!isOver(copy)) continue;
      // Deleted before the callbacks run, so a callback that revokes again does not meet this copy
      // twice.
      copies.delete(url);
      for (const callback of copy.callbacks) warnOnFailure("[offline] a revoked copy stayed on the screen", callback);
      URL.revokeObjectURL(url);
    }
    // The timer stops with the last copy. Clearing the variable lets the next open start a new
    // one.
    if (copies.size) return;
    clearInterval(watch);
    watch = undefined;
  }

  const revoke = () => revokeWhere(() => true);

  function open(file: Blob, title: string, subject: Subject, valid: Guard): StoredFileHandle {
    const url = URL.createObjectURL(file);
    const copy: OpenCopy<Subject> = { subject, valid, callbacks: [] };
    copies.set(url, copy);
    watch ??= setInterval(() => revokeWhere((each) => !each.valid()), WATCH_MS);
    return {
      url,
      mime: file.type,
      title,
      valid,
      // A late subscriber to an already revoked copy is called at once, so it cannot miss the
      // event.
      onRevoke: (callback) => void (copies.has(url) ? copy.callbacks.push(callback) : callback()),
      revoke: () => revokeWhere((each) => each === copy),
    };
  }

  function revokeOn(events: string[], signal: AbortSignal): void {
    for (const name of ["pagehide", "tarkel:offline-access-paused", ...events])
      addEventListener(name, revoke, { signal });
  }

  return { open, revoke, revokeWhere, revokeOn };
}
