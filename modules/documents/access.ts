import type { Host } from "../../contracts/host";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import type { View } from "./view";

/** Exactly what the server grants: a refusal for want of a right would pause the whole device. */
export interface DriveRights {
  /** Upload, rename, move, write notes, make folders. */
  write: boolean;
  /** Delete files. */
  remove: boolean;
  /** Rename and delete folders that somebody else has made. */
  folders: boolean;
  /** Make a city's file common to all. */
  share: boolean;
}

export function driveRights({ state: { profile } }: Pick<Host, "state">): DriveRights {
  const write = profile !== null && !isReadOnlyProfile(profile);
  return {
    write,
    remove: write && profile.can_approve === true,
    folders: write && (profile.can_approve === true || profile.is_admin === true),
    share: write && profile.is_admin === true,
  };
}

/**
 * Where a new note or folder at the root belongs: to the city that is shown. Under all cities only an administrator's is common,
 * for nobody else may take a city's files there.
 */
export function cityOfNew(
  { city, state: { profile } }: Pick<Host, "city" | "state">,
  view: Pick<View, "city">,
): string {
  return view.city || (profile?.is_admin ? "" : city.code());
}
