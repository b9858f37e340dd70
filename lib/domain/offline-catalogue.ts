/** The writes that may travel as offline commands, and the domain under which a read of a path is kept. */

/** The first rule that fits decides. A path covers itself and what lies below it. */
const PATH_DOMAINS = {
  security:
    "api/my/(security|profile|avatar|password)|auth/passkey|api/security|api/me/(password|login)|" +
    "api/admin/(accounts|account-access|account-password|(employee|staff)-credentials)|api/users/[1-9]\\d*/password",
  cities: "api/(cities|city-provision)",
  profile: "api/profile",
  finance: "api/(finance/offline-context.*|payroll|expenses|dir/month-closure|system/unclosed-penalt.*)",
  broadcasts: "api/broadcasts",
  history: "api/(audit|audit-review|integrity-center)",
  galleries: "api/(my/)?galleries",
  inventory: "api/(inventory|inventory-audit/files)",
  dayplan: "api/operations/day-plans?",
  academy: "api/academy",
  arena: "api/(my|work-day)/(city-)?duels",
  chat: "api/team-chat",
  shifts: "api/(my/availability|shift-(slots|templates|capacity))",
  posts: "api/posts",
  employees: "api/employees",
  workday: "api/((my/)?checks|work-day)",
  documents: "api/(documents|document-folders)",
  tasks: "api/tasks",
};

const PATH_RULES = Object.entries(PATH_DOMAINS).map(([name, paths]) => ({ name, rule: RegExp(`^/(${paths})(/|$)`) }));

/** Each operation's routes, parted by commas: POST unless a method is named, and "*" for one path segment. */
const ROUTES: Readonly<Record<string, string>> = {
  "audit.undo": "/api/audit/undo",
  "audit.review.submit": "/api/audit-review/submit",
  "audit.review.resolve": "/api/audit-review/resolve",
  "audit.review.reopen": "/api/audit-review/reopen",

  "workday.shift": "/api/work-day/shift",
  "workday.plan": "/api/work-day/plan",
  "check.edit": "PATCH /api/checks/*",
  "check.delete": "DELETE /api/checks/*",
  "check.own-edit": "PATCH /api/my/checks/*",

  "dayplan.command": "/api/operations/day-plan",
  "dayplan.summary_note": "/api/operations/day-plan",
  "dayplan.row_note": "/api/operations/day-plan",

  "arena.command":
    "/api/work-day/duels,/api/work-day/duels/*/action,/api/work-day/duels/rematch," +
    "/api/work-day/city-duels,/api/work-day/city-duels/*/action," +
    "/api/my/duels,/api/my/duels/*/confirm,/api/my/duels/*/approve,/api/my/city-duels/*/confirm",
  "arena.template.save": "/api/work-day/duels/templates",
  "arena.template.archive": "/api/work-day/duels/templates/*/archive",
  "arena.season.create": "/api/work-day/duels/seasons",
  "arena.season.action": "/api/work-day/duels/seasons/*/action",
  "arena.season.archive": "/api/work-day/duels/seasons/*/action",

  "employee.create": "/api/employees",
  "employee.edit": "/api/employees",

  "employee.self-profile": "/api/my/profile",
  "employee.self-avatar": "/api/my/avatar",
  "employee.password": "/api/my/password",
  "security.password": "/api/me/password",
  "security.login": "/api/me/login",
  "security.session-revoke": "/api/security/sessions/*/revoke",
  "security.passkey-delete": "DELETE /auth/passkey/*",
  "security.employee-credential-set": "/api/admin/employee-credentials/*/set",
  "security.staff-credential-set": "/api/admin/staff-credentials/*/set",
  "security.account-access": "/api/admin/account-access",
  "security.account-create": "/api/admin/accounts",

  "city.create": "/api/cities",
  "city.update": "PATCH /api/cities/*",
  "city.provision": "/api/cities/*/provision",
  "city.archive": "/api/cities/*/archive",
  "city.team": "/api/cities/*/team",

  "document.delete": "DELETE /api/documents/*",
  "document.rename": "/api/documents/*",
  "document.move": "/api/documents/*/move",
  "document.expiry": "/api/documents/*/expiry",
  "document.set_city": "/api/documents/*/city",
  "document.note.edit": "/api/documents/*/note",
  "document.note.create": "/api/documents/note",
  "document.folder.create": "/api/document-folders",
  "document.folder.rename": "/api/document-folders/*",
  "document.folder.delete": "/api/document-folders/*/delete",

  "task.delete": "DELETE /api/tasks/*",
  "task.nudge": "/api/tasks/*/action",
  "task.recurring.create": "/api/tasks/recurring",
  "task.recurring.update": "PATCH /api/tasks/recurring/*",
  "task.recurring.delete": "DELETE /api/tasks/recurring/*",
  "task.template.create": "/api/tasks/templates",
  "task.template.delete": "DELETE /api/tasks/templates/*",

  "shift.slot.create": "/api/shift-slots",
  "shift.slot.update": "/api/shift-slots",
  "shift.slot.delete": "DELETE /api/shift-slots/*",
  "shift.slot.bulk-delete": "/api/shift-slots/bulk-delete",
  "shift.slot.clear-week": "/api/shift-slots/clear-week",
  "shift.template.create": "/api/shift-templates",
  "shift.template.update": "/api/shift-templates",
  "shift.template.delete": "DELETE /api/shift-templates/*",
  "shift.template.apply": "/api/shift-templates/apply",
  "shift.template.clear-week": "/api/shift-templates/clear-week",
  "shift.availability.set": "/api/my/availability",
  "shift.availability.delete": "DELETE /api/my/availability/*",

  "posts.upsert": "/api/posts",
  "posts.submit": "/api/posts/*/submit",
  "posts.approve": "/api/posts/*/decide",
  "posts.reject": "/api/posts/*/decide",
  "posts.delete": "/api/posts/*/delete",

  "gallery.review": "/api/galleries/*/photos/*/review",
  "gallery.photo_delete": "DELETE /api/galleries/*/photos/*",
  "gallery.delete": "DELETE /api/galleries/*",
  "gallery.status": "/api/galleries/*/status",
  "gallery.bulk_review": "/api/galleries/*/photos/bulk",
  "gallery.message": "/api/galleries/*/photos/*/messages,/api/my/galleries/*/photos/*/messages",
  "gallery.own_delete": "DELETE /api/my/galleries/*",
  "gallery.extend": "/api/my/galleries/*/extend",

  "broadcast.create": "/api/broadcasts",
  "profile.edit": "/api/profile",

  "chat.room.create": "/api/team-chat/groups",
  "chat.message.edit": "/api/team-chat/messages/*/edit",
  "chat.message.delete": "/api/team-chat/messages/*/delete",

  "academy.test.submit": "/api/academy/test/submit",
  "academy.admin.module": "/api/academy/admin/module",
  "academy.admin.lesson": "/api/academy/admin/lesson",
  "academy.admin.test": "/api/academy/admin/test",
  "academy.admin.question": "/api/academy/admin/question",
  "academy.admin.import": "/api/academy/admin/import",

  "inventory.upsert": "/api/inventory",
  "inventory.serial": "/api/inventory/*/serial",
  "inventory.move": "/api/inventory/move",
  "inventory.writeoff": "/api/inventory/*/cancel",
  "inventory.audit_start": "/api/inventory/audit/start",
  "inventory.audit_check": "/api/inventory/audit/check",
  "inventory.audit_finish": "/api/inventory/audit/finish",
  "inventory.audit_apply": "/api/inventory/audit/finish",
  "inventory.file_upload": "/api/inventory/*/files",
  "inventory.file_delete": "/api/inventory/*/files/*/delete",
  "inventory.model_photo_upload": "/api/inventory/*/model-photo",
  "inventory.audit_photo_upload": "/api/inventory-audit/files",
  "inventory.audit_photo_delete": "/api/inventory-audit/files/*/delete",

  "payroll.payout": "/api/payroll/payout",
  "payroll.note": "/api/payroll/payout/note",
  "expense.approval": "/api/expenses/*/approval",
  "director.close": "/api/dir/month-closure",
  "director.reopen": "/api/dir/month-closure/reopen",
};

export const OPERATIONS: ReadonlySet<string> = new Set(Object.keys(ROUTES));

const CREATIONS: unknown[] = [
  "chat.room.create",
  "employee.create",
  "shift.slot.create",
  "shift.template.create",
  "arena.season.create",
  "document.folder.create",
  "document.note.create",
  "broadcast.create",
  "inventory.file_upload",
  "inventory.model_photo_upload",
  "inventory.audit_photo_upload",
];
/** They also change a record, and then name it. */
const UPSERTS: unknown[] = ["inventory.upsert", "posts.upsert", "arena.template.save"];

/** A new record depends on none before it: if one creation is refused, the next goes out all the same. */
function standsAlone({ offlineOperation, id }: { offlineOperation?: unknown; id?: unknown }): boolean {
  return CREATIONS.includes(offlineOperation) || (UPSERTS.includes(offlineOperation) && !id);
}

type Command = Readonly<Record<string, unknown>>;

/** Of a booking. It names no time: only the editor's save does. */
export const isQuickStatus = ({ offlineOperation, slot_time }: Command): boolean =>
  offlineOperation === "shift.slot.update" && slot_time === undefined;

/** They all change the number of a row's pieces. */
const COUNT = "count";

/** What a command sets, where one line changes several sides of a record. Two that set the same depend on each other. */
const SIDES: Readonly<Record<string, string>> = {
  "shift.slot.delete": "existence",
  "document.rename": "title",
  "document.move": "folder",
  "document.expiry": "expiry",
  "document.set_city": "city",
  "document.note.edit": "text",
  "document.delete": "existence",
  "posts.upsert": "text",
  "posts.delete": "existence",
  "inventory.serial": "serial",
  "inventory.upsert": COUNT,
  "inventory.move": COUNT,
  "inventory.writeoff": COUNT,
};

/** What a command is about, where several records, or several sides of one, stand in one line. Without it, about all of that. */
function partOf(command: Command): string | undefined {
  const { offlineOperation, client_key, check_id, employee_id, payout_id, expense_id } = command;
  switch (offlineOperation) {
    case "workday.plan":
      return "plan";
    case "workday.shift":
      return `shift ${client_key}`;
    case "check.edit":
    case "check.delete":
      return `check ${check_id}`;
    case "payroll.payout":
      return `paid ${employee_id}`;
    case "payroll.note":
      return `payout ${payout_id}`;
    case "expense.approval":
      return `expense ${expense_id}`;
    case "shift.slot.update":
      return isQuickStatus(command) ? "status" : "booking";
    case "city.update":
      return Object.keys(command).find((name) => name.endsWith("_pct")) ?? "city";
    default:
      return SIDES[String(offlineOperation)];
  }
}

/**
 * Whether a command may go although the server has refused one before it in the same line. A city's day is one line, as are
 * its payouts, but the takings of a whole evening must not wait for somebody to settle one shift, one check or the plan.
 */
export function canDoWithout(refused: Command, follower: Command): boolean {
  const [one, other] = [partOf(refused), partOf(follower)];
  return standsAlone(follower) || (one !== undefined && other !== undefined && one !== other);
}

/**
 * Whether two commands of a line change how many pieces a row has: any two of a save, a move and a write-off. The later one says a number
 * that rests on the earlier one's, so both are refused or taken back together.
 */
export function changeSameCount(earlier: Command, later: Command): boolean {
  return !standsAlone(later) && partOf(earlier) === COUNT && partOf(later) === COUNT;
}

const PRESS =
  /[._-](delete|archive|provision|extend|toggle|clear-week|nudge|session-revoke|set_city)$|^shift(\.template\.apply|\.availability\.set|-request|-withdraw)$|^check\.edit$/;

/** A command that was one press, without a typed text. If it is refused, the person simply presses again. */
export const isPress = (operation: unknown, command: Command): boolean =>
  PRESS.test(String(operation)) || isQuickStatus(command);

export const CLIENT_KEY = /^[\w.:-]{8,80}$/;
export const ENTITY_KEY = /^[\w./:-]{1,240}$/;

export function pathName(path: string): string {
  return path.replace(/[?#].*/, "");
}

export function domain(path: string): string | undefined {
  const name = pathName(path);
  return PATH_RULES.find(({ rule }) => rule.test(name))?.name;
}

export function routesOf(operation: unknown): { method: string; pattern: string }[] {
  const routes = typeof operation === "string" && OPERATIONS.has(operation) ? ROUTES[operation] : undefined;
  return (routes?.split(",") ?? []).map((route) => {
    const [pattern = "", method = "POST"] = route.split(" ").reverse();
    return { method, pattern };
  });
}

/** An operation belongs to the domain of its routes. */
export function operationDomain(operation: unknown): string | undefined {
  const [route] = routesOf(operation);
  return route && domain(route.pattern);
}

/** Records that may bear the same bare id: task 7 is neither rule 7 nor post 7. */
export function recordKind(operation: unknown): string | undefined {
  const [kind] = /^task\.(recurring|template)\b/.exec(String(operation)) ?? [];
  return kind ?? operationDomain(operation);
}

export function transportMatches(path: string, body: { offlineOperation?: unknown }, method?: string): boolean {
  return routesOf(body.offlineOperation).some(
    (route) =>
      (method === undefined || method.toUpperCase() === route.method) &&
      RegExp(`^${route.pattern.replaceAll("*", "[^/]+")}$`).test(pathName(path)),
  );
}
