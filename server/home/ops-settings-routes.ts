/*
 * Reads and changes the operating settings that the whole network shares, with the same kind of
 * reply from both routes. A change may carry any part of the settings: guard settles who may
 * change what and compares against the present values, while apply lays the sent values over the
 * current ones and checks the combined result. Only then does it write, inside the audit trail.
 * All of it works on the one object that opsSettingsOf gives for the world, which is altered in
 * place.
 */
import type { OpsSettings, OpsSettingsReply } from "../../contracts/rates";
import { noteTerms } from "../cities/handovers";
import { leaderOf } from "../cities/leaders";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandUnmoved, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { citiesInUse, demand, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";
import { NAMES, opsSettingsOf, SETTINGS, setsOperations, setsTarget } from "./ops-settings";

const ONLY_OWNER = "Общие настройки меняет только владелец";

const trail = auditTrail<World>({
  entity: "ops_settings",
  right: setsOperations,
  // The fields are spread into a new object, so a description taken before a change keeps its old
  // values when the settings object is altered.
  describe: (world) => ({ id: "network", city: null, fields: { ...opsSettingsOf(world) }, target: { route: "home" } }),
});

/** A city without an administrators' share of its own would share out more than it has. */
function demandFittingShares(world: World, { newCityAdminPct, newCityRegionalPct }: OpsSettings): void {
  // Only cities that take the common administrators' share matter here. Their own shares are
  // fractions, hence the 100: 0.25 and 0.1 make 35, which fits with an administrators' share of 65
  // but is refused with 70. newCityRegionalPct stands in the same comparison for cities yet to be
  // added.
  const others = citiesInUse(world)
    .filter(({ shares }) => !shares.admin)
    .map(({ shares }) => (shares.regional + shares.regionalDirector) * 100);
  // Rounded, because fractions add up to a hair more than they make on paper.
  if (Number((newCityAdminPct + Math.max(newCityRegionalPct, ...others)).toFixed(6)) <= 100) return;
  throw new Refusal(400, "Доли города в сумме не могут быть больше 100%");
}

/** It ends on the day on which it begins. With nothing between the two nobody would ever be alerted. */
function demandWindow({ checksSilenceFrom: from, checksSilenceTill: till }: OpsSettings): void {
  // Equal hours are refused as well, and so is a window across midnight such as 22 to 2.
  if (from >= till) throw new Refusal(400, `Окно с ${from} до ${till} ч пустое: конец должен быть позже начала`);
}

function readSent(input: Body): Partial<OpsSettings> {
  // Only undefined means "not sent". A null counts as sent and puts the setting back to its
  // factory value.
  const sent = NAMES.filter((name) => input[name] !== undefined).map((name) => {
    const { label, factory, least, most } = SETTINGS[name];
    return [name, readWhole(input[name] ?? factory, label, least, most)];
  });
  return Object.fromEntries(sent);
}

function settingsReply({ world, account }: Call): OpsSettingsReply {
  // Lists the visible cities without an administrators' share of their own, the ones a change of
  // the common share would affect.
  const inheriting = visibleCities(world, account)
    .filter(({ shares }) => !shares.admin)
    .map((city) => ({ city: city.title, leader: leaderOf(city)?.fullName ?? "" }));
  return { ok: true, ...opsSettingsOf(world), canEdit: setsOperations(account), inheriting };
}

export const opsSettingsRoutes = [
  read("GET /api/ops-settings", { who: setsOperations, find: noCity, reply: settingsReply }),
  write("POST /api/ops-settings", {
    who: setsTarget,
    refusal: ONLY_OWNER,
    find: noCity,
    guard(call) {
      const { world, input } = call;
      const lastChange = trail.lastChange(call, "network");
      const [settings, wanted] = [opsSettingsOf(world), readSent(input)];
      // An empty request passes as well, since every is true for an empty list.
      const isTargetAlone = Object.keys(wanted).every((name) => name === "cashPaceTargetMinor");
      // The route admits whoever may set the target; any other setting in the request also needs
      // the right to set operations.
      demand(isTargetAlone || setsOperations(call.account), ONLY_OWNER);
      // Takes the present values of just the settings being sent, so the comparison concerns those
      // and not the rest.
      const present = Object.fromEntries(NAMES.filter((name) => name in wanted).map((name) => [name, settings[name]]));
      demandUnmoved(input, present, wanted, settingsReply(call), lastChange);
    },
    apply(call) {
      const settings = opsSettingsOf(call.world);
      // Merged into a new object, so the checks below see the settings as they would become, and a
      // refusal leaves the current ones untouched.
      const wanted: OpsSettings = { ...settings, ...readSent(call.input) };
      demandFittingShares(call.world, wanted);
      if (call.input.checksSilenceFrom !== undefined) demandWindow(wanted);
      trail.changed(call, call.world, { action: "ops_settings.update" }, () => {
        // Cities without a share of their own follow the usual one.
        if (wanted.newCityAdminPct !== settings.newCityAdminPct) for (const city of call.world.cities) noteTerms(city);
        // Comes after noteTerms, which therefore runs while the settings still hold the old share.
        // Swapping the two would show it the new one.
        Object.assign(settings, wanted);
      });
      // Built after the change, so the caller gets the new values back.
      return settingsReply(call);
    },
  }),
];
