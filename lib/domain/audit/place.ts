// Where a changed record lives: the screen, the city and the day that show it, and how that screen knows it.
import type { AuditEvent } from "../../../contracts/history";
import type { RevealTarget } from "../../../contracts/screen";
import { asRecord } from "../../parse";
import { isIsoDate } from "../dates";
import { type Cities, cityCodeOf } from "./display";
import { businessDateOf, type ToldEvent } from "./subject";
import { cleanText, isFilled } from "./values";

export interface RecordPlace {
  route: string;
  /** Empty for what belongs to the whole network. */
  city: string;
  date: string;
  /** Nothing for records that their screen does not mark, such as payouts and rates. */
  record?: RevealTarget;
  isDeleted: boolean;
}

/** For events that do not say where they lead. */
const ROUTES: readonly [RegExp, string][] = [
  [/^(work_day|photo_check|check|day|addon_sale)\./, "today"],
  [/^expense\./, "finance"],
  [/^(inventory|equipment)\./, "inventory"],
  [/^(payout|payroll)\./, "payroll"],
  [/^(employee\.|goal|bonus_rule\.)/, "team"],
  [/^(registration|rate_config)\./, "settings"],
  [/^task\./, "tasks"],
  [/^lead\./, "leads"],
  [/^interview\./, "interviews"],
  [/^post\./, "posts"],
  [/^dir_/, "dir"],
];

interface Kind {
  /** As the record's screen calls it. */
  kind: string;
  entities: readonly string[];
  actions: RegExp;
  /** The ids of a target and of a detail that name this record alone. */
  ids: readonly string[];
}

const KINDS: readonly Kind[] = [
  { kind: "sale", entities: ["addon_sale"], actions: /^addon_sale\./, ids: ["saleId", "sale_id"] },
  {
    kind: "check",
    entities: ["photo_check", "check"],
    actions: /^(photo_)?check\./,
    ids: ["checkId", "check_id", "photo_check_id"],
  },
  { kind: "shift", entities: ["work_shift"], actions: /^work_day\.shift/, ids: ["shiftId", "shift_id"] },
  { kind: "expense", entities: ["expense"], actions: /^expense\./, ids: ["expenseId", "expense_id"] },
  { kind: "equipment", entities: ["equipment"], actions: /^equipment\./, ids: ["item_id"] },
  { kind: "inventory", entities: ["inventory"], actions: /^inventory\.(?!audit)/, ids: ["item_id"] },
  { kind: "task", entities: ["task"], actions: /^task\./, ids: ["task_id"] },
  { kind: "lead", entities: ["lead"], actions: /^lead\./, ids: ["lead_id"] },
  { kind: "interview", entities: ["interview"], actions: /^interview\./, ids: ["interview_id"] },
  { kind: "post", entities: ["post"], actions: /^post\./, ids: ["post_id"] },
  { kind: "employee", entities: ["employee"], actions: /^employee\./, ids: ["employeeId", "employee_id"] },
  { kind: "day", entities: ["business_day"], actions: /^work_day\.(?!shift)/, ids: ["businessDayId"] },
];

/** A shift's deletion is named as one of its day's changes. */
function isDeletion(action: string): boolean {
  return action.endsWith(".delete") || action === "work_day.shift_delete";
}

function recordOf(event: ToldEvent): RevealTarget | undefined {
  const [target, detail] = [asRecord(event.target), asRecord(event.detail)];
  const entity = cleanText(target.entityType) || cleanText(event.entity);
  const known =
    KINDS.find(({ entities }) => entities.includes(entity)) ??
    (entity ? undefined : KINDS.find(({ actions }) => actions.test(event.action)));
  if (!known) return undefined;
  const told = known.ids.flatMap((key) => [target[key], detail[key]]);
  const others = [target.entityId, event.entity_id, asRecord(detail.after).id, asRecord(detail.before).id];
  const id = cleanText([...told, ...others].find(isFilled));
  const shiftId = cleanText([target.shiftId, detail.shift_id, detail.shiftId].find(isFilled));
  return id ? { kind: known.kind, id, ...(shiftId && { shiftId }) } : undefined;
}

export function placeOf(event: ToldEvent, cities: Cities): RecordPlace {
  const { action } = event;
  const target = asRecord(event.target);
  const detail = asRecord(event.detail);
  const declared = cleanText(target.route).replace(/^#/, "");
  const usual = ROUTES.find(([actions]) => actions.test(action))?.[1] ?? "summary";
  const route = declared || (usual === "finance" && detail.kind === "ad" ? "finance-ad" : usual);
  const ownCity = cityCodeOf({ city: cleanText(target.city) || event.city } as AuditEvent, cities);
  const date = businessDateOf(event, cities);
  const record = recordOf(event);
  return {
    route,
    // Rates and registrations are the whole network's, whichever city they name.
    city: ["settings", "dir"].includes(route) ? "" : ownCity,
    date: isIsoDate(date) ? date : "",
    ...(record && { record }),
    isDeleted: isDeletion(action),
  };
}
