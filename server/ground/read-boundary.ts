import type { FileObservation, ReadBoundary } from "../../contracts/read-boundary";
import { sha256Of } from "./bytes";
import type { RequestCall } from "./call";
import { timestamp } from "./world";

/** True only of a reply that is put together without an `await`: then no write comes between its figures. */
export function readBoundary({ world, http }: RequestCall): ReadBoundary {
  // One reading of the clock: the client refuses a read that ends in another minute than it began.
  const at = timestamp(world.now());
  const { pathname, search } = new URL(http.req.url);
  return {
    version: 1,
    stable: true,
    state: "confirmed",
    epoch: world.epoch,
    commit: world.cursor,
    scope: sha256Of(pathname + search),
    startedAt: at,
    completedAt: at,
    clockFrame: `UTCminute:${at.slice(0, 16)}`,
    temporalReuse: false,
  };
}

export function fileObservation({ startedAt, completedAt }: ReadBoundary): FileObservation {
  return { state: "observed", atomicWithDatabase: false, startedAt, completedAt };
}
