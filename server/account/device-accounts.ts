// Several people share a device. Each stays signed in on it, and one of them at a time is the page's account.
import type { AccountSwitchItem, AccountsReply } from "../../contracts/device-accounts";
import { asText } from "../../lib/parse";
import type { RequestCall } from "../ground/call";
import { Refusal } from "../ground/http";
import { hasManagersShell, isSignedIn, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { goOnIn, sessionsBeside } from "../ground/sessions";
import type { Session, World } from "../ground/world";
import { pictureResponse } from "./own-profile";

function itemOf(world: World, session: Session, own: Session): AccountSwitchItem {
  const { fullName, login, role, avatar } = session.account;
  return {
    key: session.id,
    fullName,
    username: login,
    role,
    city: visibleCities(world, session.account)[0]?.title ?? "",
    active: session === own,
    ...(avatar && { avatarUrl: `/api/my/accounts/avatar?key=${session.id}&v=${avatar.version}` }),
  };
}

/** A key opens nothing by itself: it is looked up among the accounts of the caller's own device. */
function accountUnder({ world, session, input }: Pick<RequestCall, "world" | "session" | "input">) {
  return sessionsBeside(world, session).find(({ id }) => id === asText(input.key));
}

export const deviceAccountRoutes = [
  read("GET /api/my/accounts", {
    who: isSignedIn,
    find: noCity,
    reply({ world, session: own }): AccountsReply {
      const sessions = sessionsBeside(world, own);
      const enabled = sessions.some(({ account }) => hasManagersShell(account));
      return { ok: true, enabled, items: sessions.map((session) => itemOf(world, session, own)) };
    },
  }),
  read("GET /api/my/accounts/avatar", {
    who: isSignedIn,
    find: noCity,
    reply(call) {
      const session = accountUnder(call);
      if (!session) throw new Refusal(404, "Аккаунт не найден");
      return pictureResponse(session.account);
    },
  }),
  write("POST /api/my/accounts/switch", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    apply(call) {
      const chosen = accountUnder(call);
      if (!chosen) throw new Refusal(404, "Вход в этот аккаунт на устройстве завершён. Добавь его снова");
      // Whoever repeats it after a lost answer may be there already, and must not lose this sign-in with the next answer.
      if (chosen !== call.session) goOnIn(call.http, chosen);
      return { ok: true };
    },
  }),
  write("POST /api/my/accounts/forget", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    // An account that has already gone is no failure: a repeat must find nothing to do.
    apply(call) {
      const { world, session: own, http } = call;
      const forgotten = accountUnder(call);
      if (forgotten) forgotten.revoked = true;
      if (forgotten !== own) return { ok: true, nextKey: own.id };
      const next = sessionsBeside(world, own).at(-1);
      if (next) goOnIn(http, next);
      return { ok: true, nextKey: next?.id };
    },
  }),
];
