import type { Host } from "../../../contracts/host";
import type { SignedInProfile } from "../../../contracts/profile";

/** Never the rights: the live refresh has to see that the server's differ from those that the page was built for. */
export function amendProfile(
  { state }: Pick<Host, "state">,
  change: Pick<SignedInProfile, "full_name" | "username" | "avatar_version" | "mustChangePassword">,
): void {
  state.profile = { ...state.profile, ...change };
}
