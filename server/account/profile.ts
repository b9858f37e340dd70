/*
 * Lets a signed-in person read their own profile and preferences, and save the preferences. A save
 * is either whole, when the sent set replaces the kept one, or by key, when `changed` lists for
 * each key the values the device knew. In the second case withChanges merges the two sets, and the
 * reply returns under `newer` what the device has to take over.
 */
import { isRecord } from "../../lib/parse";
import { Refusal } from "../ground/http";
import { profileOf } from "../ground/profile";
import { isSignedIn, noCity } from "../ground/rights";
import { read, write } from "../ground/route";

const MAX_PREFS_LENGTH = 512 * 1024;

/** The person's other device may have chosen something else meanwhile. What this one did not know of stays, and is answered. */
function withChanges(kept: Record<string, string>, sent: Record<string, string>, changed: Record<string, unknown>) {
  // Suppose theme is kept as "dark" and sent as "light". With known ["blue"], "dark" stays and is
  // answered in `newer`; with known ["dark"], "light" is written. A null in `known` stands for a
  // key that had no value.
  const [next, own] = [new Map(Object.entries(kept)), new Map(Object.entries(sent))];
  const newer: Record<string, string | null> = {};
  for (const [key, known] of Object.entries(changed)) {
    const [theirs = null, text] = [next.get(key), own.get(key)];
    if (Array.isArray(known) && known.length && theirs !== (text ?? null) && !known.includes(theirs))
      newer[key] = theirs;
    else if (text === undefined) next.delete(key);
    else next.set(key, text);
  }
  return { next: Object.fromEntries(next), newer };
}

export const profileRoutes = [
  read("GET /api/me", {
    who: isSignedIn,
    find: noCity,
    reply: ({ world, account }) => ({ ok: true, user: profileOf(world, account) }),
  }),
  read("GET /api/user-prefs", {
    who: isSignedIn,
    find: noCity,
    reply: ({ account }) => ({ ok: true, prefs: account.prefs }),
  }),
  write("POST /api/user-prefs", {
    who: isSignedIn,
    find: noCity,
    unasked: true,
    apply({ account, body: { prefs, changed } }) {
      if (!isRecord(prefs)) throw new Refusal(400, "Настройки не переданы");
      // Measured in characters of the JSON text, before the entries that aren't strings are
      // dropped below.
      if (JSON.stringify(prefs).length > MAX_PREFS_LENGTH) throw new Refusal(413, "Настройки слишком большие");
      const texts = Object.entries(prefs).flatMap(([key, value]) => (typeof value === "string" ? [[key, value]] : []));
      const sent: Record<string, string> = Object.fromEntries(texts);
      const { next, newer } = isRecord(changed) ? withChanges(account.prefs, sent, changed) : { next: sent, newer: {} };
      account.prefs = next;
      return { ok: true, newer };
    },
  }),
];
