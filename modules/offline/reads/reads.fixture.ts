/*
 * Gives tests a browser tab whose saved reads run against a reply of their choice or no network at
 * all. A test clears the device, opens a tab, reads an address through it and then asks for the
 * same address offline. The tab's state object is shared with the reads, so a change to it takes
 * effect at once.
 */
import { onTestFinished, vi } from "vitest";
import type { AppState } from "../../../contracts/state";
import { runLatePage } from "../../../lib/net/late-page";
import { SAVED_READS } from "../../../lib/saved-reads-revoke";
import { state as initialState } from "../../../shell/state";
import { createOfflineReads } from "./engine";

// Background saves wait for the late page unless somebody hurries them, so it has to have run
// before the tests do.
await runLatePage();

export const MANAGER = { uid: "7", role: "manager", cities: ["c1"], can_approve: false };

/**
 * It must be a TypeError: request answers from a saved copy for no other rejection.
 */
export const noNetwork = () => Promise.reject(new TypeError("Failed to fetch"));

export async function emptyDevice(): Promise<void> {
  vi.useRealTimers();
  localStorage.clear();
  // An open connection holds the deletion back, and with it this promise.
  await new Promise((resolve) => indexedDB.deleteDatabase(SAVED_READS).addEventListener("success", resolve));
}

/** A tab before anybody has signed in. */
export function coldTab() {
  const lifetime = new AbortController();
  const reads = createOfflineReads(lifetime.signal);
  onTestFinished(() => {
    reads.close();
    lifetime.abort();
  });
  return reads;
}

export function signedInTab(changes: Partial<AppState> = {}) {
  const signedIn = { profile: { ...MANAGER }, cities: [{ code: "c1" }], authenticatedProfileAt: Date.now() };
  const state: AppState = { ...initialState, ...signedIn, summaryCity: "c1", ...changes };
  // The epoch is computed at each call, so changing the route or date of the returned state moves
  // the tab to another one.
  const reads = coldTab().bind({ state, getEpoch: () => `${state.route} ${state.date}` });
  return {
    state,
    reads,
    /** Reads the address from a server that answers so, and tells whether the reply was stored. */
    async read(address: string, reply: object | Promise<Response> | Response): Promise<boolean> {
      const network = async () =>
        reply instanceof Promise || reply instanceof Response ? reply : Response.json(reply);
      await reads.request(address, {}, network);
      // Asking also hurries the save along, so the result is known without waiting for an idle
      // page.
      return reads.whenReadSaved(address);
    },
    /** What a screen gets without a network. */
    offline: (address: string): Promise<unknown> =>
      reads.request(address, {}, noNetwork).then(
        (copy) => copy.json(),
        () => "fails",
      ),
  };
}

/**
 * Lets a test decide when the reply arrives, for instance after a later request. Only the first
 * answer counts, as a promise settles once.
 */
export function heldReply() {
  let answer: (reply: Response) => void;
  const reply = new Promise<Response>((resolve) => {
    answer = resolve;
  });
  return { reply, answer: (body: object, status = 200) => answer(Response.json(body, { status })) };
}
