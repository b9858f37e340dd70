import { addressOf } from "./address";
import { EXACT_READS, type PolicyRow, QUERY_LABELS, RECORD_READS } from "./policy-table";

export type ReadFamily = "academy" | "hiringV2" | "arena" | "chat" | "posts" | "galleries" | "goals" | "director" | "";

export interface ReadPolicyMatch {
  title: string;
  /** An employee's own data. */
  self: boolean;
  path: string;
  /** The path with its query sorted: what a saved read is known by. */
  url: string;
  params: URLSearchParams;
}

const MAX_QUERY_VALUE = 500;
export const ROOM_ID = "[A-Za-z0-9:_-]{1,160}";

const FAMILIES: readonly (readonly [ReadFamily, RegExp])[] = [
  ["academy", /^\/api\/academy\//],
  ["hiringV2", /^\/api\/hiring\/v2\//],
  ["arena", /^\/api\/(gamification\/|work-day\/duels(\/|$)|my\/(gamification|role-achievements|duels\/))/],
  ["chat", /^\/api\/team-chat\//],
  ["posts", /^\/api\/posts(\/|$)/],
  ["galleries", /^\/api\/galleries\//],
  ["goals", /^\/api\/(targets|decade-targets|goals)$/],
  ["director", /^\/api\/(dir-summary|dir-payroll|reg-summary|dir\/ad-roi|dir-expenses)$/],
];

export function family(path = ""): ReadFamily {
  return FAMILIES.find(([, paths]) => paths.test(path))?.[0] ?? "";
}

const PATTERNS = Object.entries(RECORD_READS).map(([pattern, row]) => {
  const id = family(pattern) === "chat" ? ROOM_ID : "[A-Za-z0-9_-]{1,80}";
  return { paths: new RegExp(`^${pattern.replace("<numeric-id>", "[1-9]\\d*").replace("<id>", id)}$`), row };
});

export const coveredEndpoints = Object.freeze([...Object.keys(EXACT_READS), ...Object.keys(RECORD_READS)]);

export function isExactRead(path: string): boolean {
  return Object.hasOwn(EXACT_READS, path);
}

function rowFor(path: string): PolicyRow | undefined {
  if (isExactRead(path)) return EXACT_READS[path];
  // A room's id holds a colon, which travels encoded.
  const spelled = family(path) === "chat" ? decodeURIComponent(path) : path;
  return PATTERNS.find(({ paths }) => paths.test(spelled))?.row;
}

function admitsQuery(path: string, params: URLSearchParams, query: string): boolean {
  const allowed: string[] = query.match(/\S+/g) ?? [];
  for (const [key, value] of params) {
    if (!allowed.includes(key) || params.getAll(key).length > 1 || value.length > MAX_QUERY_VALUE) return false;
  }
  if (path === "/api/my/home" && !["full", "live"].includes(params.get("mode") ?? "full")) return false;
  // Another person's view is never kept, and "what came after message N" is no page of history.
  return ["", "all"].includes(params.get("view_uid") ?? "") && (params.get("afterId") ?? "0") === "0";
}

/** Null for every request that is not a listed read of this origin. */
export function policyFor(input: RequestInfo | URL, init?: RequestInit): ReadPolicyMatch | null {
  try {
    const url = addressOf(input, init);
    const [path = "", query = ""] = url?.split("?") ?? [];
    const row = url && rowFor(path);
    const params = new URLSearchParams(query);
    if (!row || !admitsQuery(path, params, row[1] ?? "")) return null;
    return { title: row[0], self: /^\/api\/(my|academy)\//.test(path), path, url, params };
  } catch {
    return null;
  }
}

export function snapshotContext({ params }: ReadPolicyMatch): string {
  const labelled = [...params].filter(([key]) => Object.hasOwn(QUERY_LABELS, key));
  return (
    labelled.map(([key, value]) => `${QUERY_LABELS[key]}: ${value}`).join(" · ") || "Раздел в сохранённом контексте"
  );
}

/** The city catalogue does not widen this: only the profile's own cities count. */
export function mayKeep(
  policy: ReadPolicyMatch,
  who: { employee: boolean; admin: boolean; cities: string[] },
): boolean {
  const city = policy.params.get("city");
  if (policy.self && !who.employee) return false;
  return city === null || city === "all" || who.admin || who.cities.includes(city);
}
