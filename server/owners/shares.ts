// Who shares the money, and in what parts. A sum other than 100% is saved too: the board shows it.
import type { DirectorPartner } from "../../contracts/director";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { asText } from "../../lib/parse";
import { configReply } from "../director/reads";
import { ownersOf } from "../director/records";
import { readsDirectorBoard } from "../director/rights";
import { balancesIn, monthsCarriedInto, sharingOf } from "../director/settlement";
import { directorWrite } from "../director/writes";
import { auditTrail } from "../ground/audit";
import { conflict } from "../ground/conflict";
import { decimalOf, readRecords, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { noCity } from "../ground/rights";
import { read } from "../ground/route";
import { businessDate } from "../workday/days";

const MAX_PARTNERS = 20;
/**
 * Two to forty characters: lowercase Latin letters, digits and underscores, with no underscore in
 * front.
 */
const PARTNER_KEY = /^[a-z0-9][a-z0-9_]{1,39}$/;

const trail = auditTrail<{ partners: DirectorPartner[] }>({
  entity: "dir_config",
  right: readsDirectorBoard,
  // The id is the same text that the save below hands to trail.lastChange when it reports a
  // conflict, so change both together.
  describe: ({ partners }) => ({ id: "partners", city: null, fields: { partners }, target: { route: "dir" } }),
});

function readPartner(sent: Body): DirectorPartner {
  const [label, pct] = [readText(sent.label, "Имя", 60).trim(), decimalOf(sent.pct)];
  if (!label) throw new Refusal(422, "У каждого партнёра должно быть имя");
  // The share is a fraction: 50% is 0.5. The range is negated as a whole so that NaN is refused
  // too; testing pct < 0 || pct > 1 would let it through.
  if (!(pct >= 0 && pct <= 1)) throw new Refusal(422, "Доля — от 0 до 100%");
  return { key: asText(sent.key), label, pct };
}

function readPartners(value: unknown): DirectorPartner[] {
  const partners = readRecords(value, "Партнёры", MAX_PARTNERS).map(readPartner);
  if (!partners.length) throw new Refusal(422, "Нужен хотя бы один партнёр");
  // One count catches both malformed and repeated keys: "owner" twice leaves a set of 1 for 2
  // partners, and so does one good key beside a malformed one.
  const keys = new Set(partners.map(({ key }) => key).filter((key) => PARTNER_KEY.test(key)));
  if (keys.size < partners.length) throw new Refusal(422, "У каждого партнёра должен быть свой ключ");
  return partners;
}

/** «owner:0.5,zorvik:0.5» */
function readProposal(value: unknown): DirectorPartner[] {
  return asText(value)
    .split(",")
    .map((each) => {
      const [key = "", pct] = each.split(":");
      // A proposal is only previewed, so it is read leniently: a share that comes out as NaN
      // counts as 0, and the key serves as the label.
      return { key, label: key, pct: decimalOf(pct) || 0 };
    });
}

/** Which months would be shared anew, and what each owner's balance would become. Who is left out keeps what closed months owe them. */
export const balancesRoute = read("GET /api/dir-config/balances", {
  who: readsDirectorBoard,
  find: noCity,
  reply({ world, input }) {
    const [present, proposed] = [ownersOf(world).partners, readProposal(input.shares)];
    const leaving = present.filter(({ key }) => !proposed.some((partner) => partner.key === key));
    // ISO dates sort as text, so the last one is the latest business day of the cities: 2026-07-16
    // gives the month 2026-07.
    const month = world.cities.map(businessDate).sort().at(-1)?.slice(0, 7) ?? "";
    const balances = (partners: readonly DirectorPartner[]) =>
      balancesIn(world, month, [...partners]).map(({ key, label, balance }) => ({ key, label, balance }));
    // Leaving partners stay in the list with a zero share, otherwise their balances would drop out
    // of the answer.
    const next = [...proposed, ...leaving.map((partner) => ({ ...partner, pct: 0 }))];
    // Compared by identity: a month counts as shared anew when sharingOf hands back this very
    // list. Passing a copy of next here would leave months empty.
    const months = [...monthsCarriedInto(world, month), month].filter((each) => sharingOf(world, each, next) === next);
    return { ok: true, before: balances(present), after: balances(next), months };
  },
});

export const sharesRoute = directorWrite("PUT /api/dir-config", {
  find: noCity,
  apply(call) {
    const [owners, partners] = [ownersOf(call.world), readPartners(call.input.partners)];
    // A client that sends no expectedPartners is compared with the present list, so its save
    // cannot conflict.
    const { expectedPartners = owners.partners } = call.input;
    // The same list again is the repeat of a save whose answer was lost.
    if (![expectedPartners, partners].some((known) => isCanonicallyEqual(known, owners.partners)))
      throw conflict("Доли тем временем изменились — сверь их и сохрани снова", {
        code: "SHARES_CHANGED",
        ...trail.lastChange(call, "partners"),
      });
    // Whoever is dropped moves to former, and whoever returns leaves it. Going from owner and
    // zorvik to owner alone puts zorvik here; adding zorvik back takes them out, so no key is in
    // both lists.
    const former = [...(owners.former ?? []), ...owners.partners].filter(
      (known) => !partners.some(({ key }) => key === known.key),
    );
    // The owners object is updated in place, because it is the one that ownersOf hands out.
    trail.changed(call, owners, { action: "dir_config.update" }, () => Object.assign(owners, { partners, former }));
    return configReply(call);
  },
});
