// Under whose rights the page acts, and whether anybody has confirmed them since it was last away.
import type { SignedInProfile } from "../../contracts/profile";
import { globals } from "../globals";

const RIGHTS =
  /^(can_|is_)|^(actorRef|role|access_role|hiring_only|read_only_admin|cities|denied_cities|staffAccessEpoch|staffPasswordEpoch|legacyAccessEpoch)$/;
const STALE_AFTER_HIDDEN_MS = 120_000;

let seenProfile: SignedInProfile | null | undefined;
let session = 0;

export function currentAuthority() {
  const { profile, bootHalted, portalMode, portalAs } = globals.state;
  if (profile !== seenProfile) session++;
  seenProfile = profile;
  const rights = Object.entries(profile ?? {})
    .filter(([name]) => RIGHTS.test(name))
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, value]) => [name, Array.isArray(value) ? [...value].sort() : value]);
  const isManager = Boolean(profile?.role) && profile?.role !== "employee" && !profile?.read_only_admin;
  const isOwnView = !portalMode && !portalAs && !new URLSearchParams(location.search).get("as");
  // The live refresh asks for a new check after a long absence, but may hear of the return later than the caller.
  const { awaitsAccess, hiddenAt } = globals.liveRefresh;
  const isUnconfirmed = awaitsAccess || (hiddenAt > 0 && Date.now() - hiddenAt > STALE_AFTER_HIDDEN_MS);
  return {
    /** Changes with the profile record. */
    sessionKey: String(session),
    /** Changes with the rights and the cities. */
    scopeKey: JSON.stringify(rights),
    /** A manager or recruiter who may write acts as themselves, under confirmed rights. */
    permissionsFresh: isManager && isOwnView && !bootHalted && !isUnconfirmed,
  };
}
