// The approved journal's filter, which the device remembers for each account. The server does all the filtering.
import type { Host } from "../../../contracts/host";
import type { SignedInProfile } from "../../../contracts/profile";
import { isCalendarDate } from "../../../lib/domain/dates";
import { isAccountId, isUserId } from "../../../lib/domain/identity";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asText } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";

export const LONGEST_TEXT = 200;

export interface ApprovedFilter {
  from: string;
  to: string;
  city: string;
  kind: string;
  search: string;
  category: string;
  author: string;
  office: boolean;
}

function approvedFilterAccount({ accountId, aid, uid, id, employee_id }: SignedInProfile): string {
  if (isAccountId(accountId ?? aid)) return `a:${accountId ?? aid}`;
  if (isUserId(uid ?? id)) return `t:${uid ?? id}`;
  return employee_id ? `e:${employee_id}` : "";
}

function storageKey({ state }: Host): string {
  const account = approvedFilterAccount(state.profile ?? {});
  return account && `tq:approvals:approved:${account}`;
}

export function rememberedFilter(host: Host): ApprovedFilter {
  const today = host.city.businessDate();
  const stored = asRecord(storageKey(host) && readStoredJson(storageKey(host)));
  const text = (value: unknown) => asText(value).slice(0, LONGEST_TEXT);
  const date = (value: unknown, usual: string) =>
    value === "" || isCalendarDate(asText(value)) ? asText(value) : usual;
  return {
    from: date(stored.from, `${today.slice(0, 7)}-01`),
    to: date(stored.to, today),
    // A city that was taken from this person since would be refused.
    city: host.state.cities.find(({ code }) => code === stored.city)?.code ?? "",
    kind: stored.kind === "expense" || stored.kind === "ad" ? stored.kind : "",
    search: text(stored.search),
    category: text(stored.category),
    author: text(stored.author),
    office: stored.office === true,
  };
}

export function persistApprovedExpenseFilter(host: Host, filter: ApprovedFilter): void {
  if (storageKey(host)) writeStoredJson(storageKey(host), filter);
}

export function journalAddress(
  { from, to, city, kind, search, category, author, office }: ApprovedFilter,
  cursor = "",
): string {
  const query = { limit: "50", from, to, city, kind, q: search, category, author, office: office ? "1" : "", cursor };
  const set = Object.entries(query).flatMap(([key, value]) => (value.trim() ? [[key, value.trim()]] : []));
  return withQuery("/api/expenses/approved-all", Object.fromEntries(set));
}
