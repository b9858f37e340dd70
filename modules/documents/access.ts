import type { Host } from "../../contracts/host";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";

/** Exactly what the server grants: a refusal for want of a right would pause the whole device. */
export interface DriveRights {
  /** Upload, rename, move, write notes, make folders. */
  write: boolean;
  /** Delete files. */
  remove: boolean;
  /** Rename and delete folders. */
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
