// One answer to "what is on screen now", for everybody who asks whether a late reply still belongs there.
import type { StillCurrent } from "../contracts/globals/shell";
import { expose } from "../lib/globals";
import { forTheSame } from "../lib/once";
import { asText } from "../lib/parse";
import { visits } from "./routing/visits";
import { accessFacts, state } from "./state";

let epoch = 0;

/** Another number after every route change. */
export const routeEpoch = () => epoch;

export function beginRoute(): number {
  epoch++;
  return epoch;
}

const textOf = (...facts: unknown[]) => JSON.stringify(facts);
/** A tick asks for either some fifty times. */
const [stayText, scopeText] = [forTheSame(textOf), forTheSame(textOf)];

/** Who looks, and at which screen, city and business date. */
const placeFacts = () => [...accessFacts(), state.route, state.summaryCity, state.date];

/**
 * The same for one stay on a screen, whatever is chosen there meanwhile: whoever has changed the tab still hears how their
 * save ended.
 */
const stayKey = () => stayText(epoch, ...placeFacts());

/** Taken before a read or a write: true while the same person stays on the same screen, city and business date. */
export function captureStay(): StillCurrent {
  const { profile } = state;
  const key = stayKey();
  if (!profile?.role) {
    // The app has started without the server: the person whom it last confirmed on this device is reading.
    const fence = globalThis.TarkelPWA?.accessFence();
    return () => state.profile === profile && fence?.holds() === true && stayKey() === key;
  }
  const actor = asText(profile?.accountId ?? profile?.aid ?? profile?.id ?? profile?.uid).trim();
  const isKnown = actor !== "" && !state.bootHalted;
  return () => isKnown && state.profile === profile && stayKey() === key;
}

/** The same while the same data is on screen. What the person may choose there, each screen says itself. */
export function liveRouteScopeKey(): string {
  const screen = visits.openScreen();
  const choice = screen ? [screen.liveCity?.(), screen.selection?.()] : [globalThis.TarkelPortalShell?.selection()];
  return scopeText(...placeFacts(), ...choice.flat());
}

/** A copy is shown, and a reply kept, only for the screen and the choice in it that asked for them. */
export const screenOfRead = () => `${epoch} ${liveRouteScopeKey()}`;

expose({ liveRouteScopeKey, screenOfRead });
