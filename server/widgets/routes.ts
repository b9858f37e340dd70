// Hands an account to the Android app's widgets: the page gets a link, the app takes it over and redeems it here.
import type { WidgetRedeemReply, WidgetTokenReply } from "../../contracts/app-updates";
import { asText } from "../../lib/parse";
import { randomHex, sha256Of } from "../ground/bytes";
import type { RequestCall } from "../ground/call";
import { type Http, Refusal, readBody } from "../ground/http";
import { worldRecords } from "../ground/records";
import { isSignedIn, noCity } from "../ground/rights";
import { withoutSignIn, write } from "../ground/route";
import { isAlive } from "../ground/sessions";
import type { Session } from "../ground/world";

interface Offer {
  tokenHash: string;
  expiresAt: number;
}

const LIFETIME_MS = 5 * 60_000;

/** A device has one offer at a time: a newer link voids the one before. */
const offersOf = worldRecords("widgets.offers", () => new Map<Session, Offer>());

function offerAccount({ world, session }: RequestCall): WidgetTokenReply {
  const token = randomHex(32);
  offersOf(world).set(session, { tokenHash: sha256Of(token), expiresAt: world.now() + LIFETIME_MS });
  return { ok: true, link: `revarevuz://widget/token/${token}` };
}

/** Never 401 or 403: the app's page would take either for the end of its own access. */
async function redeem(http: Http): Promise<Response> {
  const { world } = http.var;
  const tokenHash = sha256Of(asText((await readBody(http)).token));
  const [session, offer] = [...offersOf(world)].find(([, known]) => known.tokenHash === tokenHash) ?? [];
  if (session) offersOf(world).delete(session);
  if (!session || !offer || world.now() >= offer.expiresAt || !isAlive(world, session)) {
    throw new Refusal(410, "Ссылка больше не действует. Подключи аккаунт ещё раз", { code: "WIDGET_LINK_SPENT" });
  }
  const { id, fullName, role } = session.account;
  const reply: WidgetRedeemReply = { ok: true, account: { id, fullName, role } };
  return http.json(reply);
}

export const routes = [
  write("POST /api/widget/token", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    ignoresKey: true,
    apply: (call: RequestCall) => offerAccount(call),
  }),
  withoutSignIn("POST /api/widget/redeem", redeem),
];
