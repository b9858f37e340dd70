import type { Bridge } from "../../../contracts/bridge";
import type { Host } from "../../../contracts/host";
import type { SignedInProfile } from "../../../contracts/profile";

export type ProfileBridge = Bridge<
  "getElements" | "getState" | "updateSidebarUser" | "switchSettingsTab" | "showToast"
> & { host: Host; cityTitleOf(code: string): string };

/** Never the rights: the live refresh has to see that the server's differ from those that the page was built for. */
export function amendProfile(
  bridge: ProfileBridge,
  change: Pick<SignedInProfile, "full_name" | "username" | "avatar_version" | "mustChangePassword">,
): void {
  const state = bridge.getState();
  state.profile = { ...state.profile, ...change };
}
