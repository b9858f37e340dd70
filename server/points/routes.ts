/*
 * Lets management read a city's point directory and lets those with the right to manage it change
 * it by keyed commands. A command passes the rights check first, then the look-up of an earlier
 * reply under its key, then the revision check, and only after that runs inside the audit trail.
 * Its reply is kept under the key, so a repeat is answered without a second change. Undoing a
 * merge goes through the same trail but is called from code rather than by a route here.
 */
import type { PointCommandReply, PointDirectoryReply, ShootingPoint } from "../../contracts/points";
import { mayManagePoints } from "../day-plan/powers";
import { auditTrail } from "../ground/audit";
import type { RequestCall } from "../ground/call";
import { demandRevision, readText, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { intentUnder, keepReply, knownReply } from "../ground/idempotency";
import { demand, isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Account, City } from "../ground/world";
import { changeDirectory, readAction } from "./changes";
import { activePointNames, directoryOf } from "./records";

const trail = auditTrail<{ city: City; about: string }>({
  entity: "point_directory",
  right: isManagement,
  describe: ({ city, about }) => ({
    id: city.id,
    city,
    fields: { ...directoryOf(city) },
    target: { route: "today", recordLabel: about || city.title },
  }),
});

export const demandPointManager = (account: Account, city: City) =>
  demand(mayManagePoints(account, city), "Справочник точек ведут регионал города и владелец");

/**
 * Follows the order of the ids. An id that is missing or has no card adds nothing, so the result
 * may be empty, and the audit label then falls back to the city's title.
 */
function namesOf(city: City, ids: readonly unknown[]): string[] {
  return ids.flatMap((id) => directoryOf(city).cards.find((card) => card.id === id)?.name ?? []);
}

/** The two cards as they were before. */
export function takeMergeBack(call: RequestCall, city: City, cards: readonly ShootingPoint[], reason: string): void {
  const directory = directoryOf(city);
  const about = namesOf(
    city,
    cards.map(({ id }) => id),
  ).join(", ");
  trail.changed(call, { city, about }, { action: "point.split", reason }, () => {
    // A card that is not among the earlier ones gets `undefined` here, which Object.assign
    // ignores, so it stays as it is. The clone keeps the directory from sharing its alias lists
    // with the caller's copies.
    for (const card of directory.cards) Object.assign(card, structuredClone(cards.find(({ id }) => id === card.id)));
    // The undo counts as a change too: a command prepared against the merged cards now carries an
    // outdated revision.
    directory.revision += 1;
  });
}

/**
 * Merged cards are left out even when archived ones are asked for. `points` holds the active names
 * either way, and before the directory is initialized it comes from the shifts.
 */
function directoryReply(account: Account, city: City, includeArchived: boolean): PointDirectoryReply {
  const { revision, initialized, cards } = directoryOf(city);
  return {
    ok: true,
    city: city.code,
    revision,
    initialized,
    capabilities: { manage: mayManagePoints(account, city) },
    items: cards.filter((card) => !card.mergedInto && (includeArchived || !card.archived)),
    points: activePointNames(city),
  };
}

export const routes = [
  read("GET /api/points", {
    who: isManagement,
    find: namedCity,
    reply: ({ account, input }, { city }) => directoryReply(account, city, input.includeArchived === "1"),
  }),
  write("POST /api/points", {
    who: isManagement,
    find(call) {
      const found = namedCity(call);
      // Reading is open to management, so the narrower right has to be demanded here, before
      // `apply` runs.
      demandPointManager(call.account, found.city);
      return found;
    },
    apply(call, { city }) {
      const { input } = call;
      const commandKey = readText(input.commandKey, "Ключ операции");
      if (!commandKey) throw new Refusal(400, "Не указан ключ команды");
      // A repeat is known before its revision is judged: the first copy has raised that.
      const intent = intentUnder(commandKey, call, call.body);
      const first = knownReply(call, intent);
      if (first) return { ok: true, ...first, idempotentReplay: true };

      const action = readAction(input.action);
      const reason = readText(input.reason, "Причина", 500).trim();
      const expected = readWhole(input.expectedRevision, "Ревизия");
      demandRevision(expected, directoryOf(city).revision, "Справочник уже изменён. Нажмите «Обновить».");
      // Names are read before the change, while the cards still bear them. Two ids give "A → B", a
      // single one just its name.
      const about = namesOf(city, [input.id ?? input.sourceId, input.targetId]).join(" → ");
      const item = { city, about };
      trail.changed(call, item, { action: `point.${action}`, reason }, () => changeDirectory(city, action, input));
      const directory = directoryReply(call.account, city, true);
      const reply: PointCommandReply = { ...directory, commandKey, idempotentReplay: false };
      // Reached only once the change has gone through; a refusal thrown above keeps no reply under
      // the key.
      keepReply(call, intent, { city, reply });
      return reply;
    },
  }),
];
