import type { SignedInProfile } from "../contracts/profile";
import { globals } from "./globals";

/** Who is signed in or, where the app has started without the server, whom it last confirmed on this device. */
export function actingProfile(): SignedInProfile | undefined {
  const { profile } = globals.state;
  return profile?.role ? profile : globalThis.TarkelPWA?.PWA.hiringOfflineIdentity?.profile;
}
