import { isRecord } from "../../lib/parse";
import { Refusal } from "../ground/http";
import { profileOf } from "../ground/profile";
import { isSignedIn, noCity } from "../ground/rights";
import { read, write } from "../ground/route";

const MAX_PREFS_LENGTH = 512 * 1024;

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
    apply({ account, body: { prefs } }) {
      if (!isRecord(prefs)) throw new Refusal(400, "Настройки не переданы");
      if (JSON.stringify(prefs).length > MAX_PREFS_LENGTH) throw new Refusal(413, "Настройки слишком большие");
      const texts = Object.entries(prefs).flatMap(([key, value]) => (typeof value === "string" ? [[key, value]] : []));
      account.prefs = Object.fromEntries(texts);
      return { ok: true };
    },
  }),
];
