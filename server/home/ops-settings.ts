// Settings of the whole network, which only its owner changes.
import type { OpsSettings, OpsSettingsReply } from "../../contracts/rates";
import { leaderOf } from "../cities/leaders";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandUnmoved, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { citiesInUse, isManagement, noCity, type Right, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";

interface Setting {
  label: string;
  factory: number;
  least: number;
  most: number;
}

const MAX_BONUS = 100_000;

/** 0 switches a bonus rule, the regional manager's share or the target off. */
const SETTINGS: Record<keyof OpsSettings, Setting> = {
  checksSilenceMin: { label: "Порог тишины", factory: 90, least: 15, most: 1440 },
  checksSilenceFrom: { label: "Начало окна", factory: 11, least: 0, most: 24 },
  checksSilenceTill: { label: "Конец окна", factory: 21, least: 0, most: 24 },
  newCityAdminPct: { label: "Доля админа", factory: 35, least: 0, most: 100 },
  newCityRegionalPct: { label: "Доля регионала", factory: 0, least: 0, most: 100 },
  traineeBonus: { label: "Бонус за стажировку", factory: 0, least: 0, most: MAX_BONUS },
  shiftsBonusN: { label: "Порог смен", factory: 0, least: 0, most: 62 },
  shiftsBonusAmount: { label: "Бонус за смены", factory: 0, least: 0, most: MAX_BONUS },
  sborBonusRub: { label: "Порог сбора", factory: 0, least: 0, most: 100_000_000 },
  sborBonusAmount: { label: "Бонус за сбор", factory: 0, least: 0, most: MAX_BONUS },
  cashPaceTargetMinor: { label: "Цель сети", factory: 0, least: 0, most: 100_000_000_000 },
};

const NAMES = Object.keys(SETTINGS) as (keyof OpsSettings)[];

export const opsSettingsOf = worldRecords(
  () => Object.fromEntries(NAMES.map((name) => [name, SETTINGS[name].factory])) as unknown as OpsSettings,
);

export const setsOperations: Right = (account) => isManagement(account) && account.rights.is_owner === true;

const trail = auditTrail<World>({
  entity: "ops_settings",
  right: setsOperations,
  describe: (world) => ({ id: "network", city: null, fields: { ...opsSettingsOf(world) }, target: { route: "home" } }),
});

/** A city without an administrators' share of its own would share out more than it has. */
function demandFittingShares(world: World, { newCityAdminPct, newCityRegionalPct }: OpsSettings): void {
  const others = citiesInUse(world)
    .filter(({ shares }) => !shares.admin)
    .map(({ shares }) => (shares.regional + shares.regionalDirector) * 100);
  // Rounded, because fractions add up to a hair more than they make on paper.
  if (Number((newCityAdminPct + Math.max(newCityRegionalPct, ...others)).toFixed(6)) <= 100) return;
  throw new Refusal(400, "Доли города в сумме не могут быть больше 100%");
}

/** It ends on the day on which it begins. With nothing between the two nobody would ever be alerted. */
function demandWindow({ checksSilenceFrom: from, checksSilenceTill: till }: OpsSettings): void {
  if (from >= till) throw new Refusal(400, `Окно с ${from} до ${till} ч пустое: конец должен быть позже начала`);
}

function readSent(input: Body): Partial<OpsSettings> {
  const sent = NAMES.filter((name) => input[name] !== undefined).map((name) => {
    const { label, factory, least, most } = SETTINGS[name];
    return [name, readWhole(input[name] ?? factory, label, least, most)];
  });
  return Object.fromEntries(sent);
}

function settingsReply({ world, account }: Call): OpsSettingsReply {
  const inheriting = visibleCities(world, account)
    .filter(({ shares }) => !shares.admin)
    .map((city) => ({ city: city.title, leader: leaderOf(city)?.fullName ?? "" }));
  return { ok: true, ...opsSettingsOf(world), canEdit: setsOperations(account), inheriting };
}

export const opsSettingsRoutes = [
  read("GET /api/ops-settings", { who: setsOperations, find: noCity, reply: settingsReply }),
  write("POST /api/ops-settings", {
    who: setsOperations,
    refusal: "Общие настройки меняет только владелец",
    find: noCity,
    guard(call) {
      const { world, input } = call;
      const lastChange = trail.lastChange(call, "network");
      const [settings, wanted] = [opsSettingsOf(world), readSent(input)];
      const present = Object.fromEntries(NAMES.filter((name) => name in wanted).map((name) => [name, settings[name]]));
      demandUnmoved(input, present, wanted, settingsReply(call), lastChange);
    },
    apply(call) {
      const settings = opsSettingsOf(call.world);
      const wanted: OpsSettings = { ...settings, ...readSent(call.input) };
      demandFittingShares(call.world, wanted);
      if (call.input.checksSilenceFrom !== undefined) demandWindow(wanted);
      trail.changed(call, call.world, { action: "ops_settings.update" }, () => Object.assign(settings, wanted));
      return settingsReply(call);
    },
  }),
];
