import type { SignedInProfile } from "../../contracts/profile";
import { publish } from "../../lib/publish";

let profile: SignedInProfile | null = null;

/** An observer sees everything and changes nothing. Every writer asks this at the moment of its write. */
function isReadOnly(): boolean {
  return profile?.read_only_admin === true || profile?.read_only === true;
}

function sync(signedIn: SignedInProfile | null): void {
  profile = signedIn;
  document.body.classList.toggle("tarkel-observer-mode", isReadOnly());
}

export const observerMode = publish("TarkelObserverMode", { sync, isReadOnly, canWrite: () => !isReadOnly() });

declare global {
  var TarkelObserverMode: typeof observerMode | undefined;
}
