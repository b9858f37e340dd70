// Settings of the whole network, which only its owner changes.
import { auditTrail } from "../ground/audit";
import { readWhole } from "../ground/fields";
import { worldRecords } from "../ground/records";
import { isManagement, noCity, type Right } from "../ground/rights";
import { write } from "../ground/route";
import type { World } from "../ground/world";

const MAX_TARGET_MINOR = 100_000_000_000;

/** The target is in roubles' minor units; 0 is none. */
export const opsSettingsOf = worldRecords(() => ({ cashPaceTargetMinor: 0 }));

export const setsOperations: Right = (account) => isManagement(account) && account.rights.is_owner === true;

const trail = auditTrail<World>({
  entity: "ops_settings",
  right: setsOperations,
  describe: (world) => ({ id: "network", city: null, fields: { ...opsSettingsOf(world) }, target: { route: "home" } }),
});

export const saveOpsSettings = write("POST /api/ops-settings", {
  who: setsOperations,
  refusal: "Общие настройки меняет только владелец",
  find: noCity,
  apply(call) {
    const settings = opsSettingsOf(call.world);
    const sent = call.input.cashPaceTargetMinor;
    const changes = sent !== undefined && {
      cashPaceTargetMinor: readWhole(sent ?? 0, "Цель сети", 0, MAX_TARGET_MINOR),
    };
    trail.changed(call, call.world, { action: "ops_settings.update" }, () => Object.assign(settings, changes));
    return { ok: true, ...settings };
  },
});
