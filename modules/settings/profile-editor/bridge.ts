import type { Bridge } from "../../../contracts/bridge";
import type { SignedInProfile } from "../../../contracts/profile";
import { type Answer, sendJson } from "../../../lib/net/api";

export type ProfileBridge = Bridge<
  | "getElements"
  | "getState"
  | "updateSidebarUser"
  | "switchSettingsTab"
  | "resizeImage"
  | "readJsonSafe"
  | "showToast"
> & { cityTitleOf(code: string): string };

export function post({ readJsonSafe }: ProfileBridge, path: string, body: object): Promise<Answer> {
  return sendJson({ request: (input, init) => fetch(input, init), readJsonSafe }, "POST", path, body);
}

/** Never the rights: the live refresh has to see that the server's differ from those that the page was built for. */
export function amendProfile(
  bridge: ProfileBridge,
  change: Pick<SignedInProfile, "full_name" | "username" | "avatar_version" | "mustChangePassword">,
): void {
  const state = bridge.getState();
  state.profile = { ...state.profile, ...change };
}
