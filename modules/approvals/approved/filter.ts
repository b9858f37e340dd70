// The approved journal's filter, which the device remembers for each account. The server does all the filtering.
import type { Host } from "../../../contracts/host";
import type { SignedInProfile } from "../../../contracts/profile";
import type { Period } from "../../../lib/domain/calendar";
import { isCalendarDate } from "../../../lib/domain/dates";
import { isAccountId, isUserId } from "../../../lib/domain/identity";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asText } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";

/**
 * Caps the texts read back from storage, and the journal's view gives it to the text inputs as
 * maxlength, so a remembered text still fits its field.
 */
export const LONGEST_TEXT = 200;

/**
 * An empty string in a text field means that the field does not narrow the journal, and an empty
 * date leaves that end of the period open. Office narrows when true.
 */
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

/**
 * The prefix keeps equal ids of different kinds apart: account 7 and employee 7 would otherwise
 * share one filter. The first id that passes wins. Since ?? skips nullish values only, an
 * accountId that is present but not valid is not replaced by aid; the search moves on to uid or
 * id. Without an id the result is empty.
 */
function approvedFilterAccount({ accountId, aid, uid, id, employee_id }: SignedInProfile): string {
  if (isAccountId(accountId ?? aid)) return `a:${accountId ?? aid}`;
  if (isUserId(uid ?? id)) return `t:${uid ?? id}`;
  return employee_id ? `e:${employee_id}` : "";
}

/**
 * An empty account makes the key empty too, and the callers take an empty key as a sign to neither
 * read nor write.
 */
function storageKey({ state }: Host): string {
  const account = approvedFilterAccount(state.profile ?? {});
  return account && `tq:approvals:approved:${account}`;
}

/** The running month up to today. */
export function usualPeriod({ city }: Host): Period {
  // With a business date of 2026-07-15 the period runs from 2026-07-01 to 2026-07-15. The day
  // comes from the city's calendar, not from the device's clock.
  const to = city.businessDate();
  return { from: `${to.slice(0, 7)}-01`, to };
}

export function rememberedFilter(host: Host): ApprovedFilter {
  const usual = usualPeriod(host);
  // What the device holds is checked field by field below, as it can be absent, damaged or saved
  // under other rules.
  const stored = asRecord(storageKey(host) && readStoredJson(storageKey(host)));
  const text = (value: unknown) => asText(value).slice(0, LONGEST_TEXT);
  // An empty string is a choice of its own, an open end, and is kept. A missing or malformed date
  // falls back to the usual one.
  const date = (value: unknown, otherwise: string) =>
    value === "" || isCalendarDate(asText(value)) ? asText(value) : otherwise;
  return {
    from: date(stored.from, usual.from),
    to: date(stored.to, usual.to),
    // A city that was taken from this person since would be refused.
    city: host.state.cities.find(({ code }) => code === stored.city)?.code ?? "",
    kind: stored.kind === "expense" || stored.kind === "ad" ? stored.kind : "",
    search: text(stored.search),
    category: text(stored.category),
    author: text(stored.author),
    office: stored.office === true,
  };
}

/** What nobody has chosen of the period is left out: tomorrow's approvals would be missing under its last day. */
export function persistApprovedExpenseFilter(host: Host, { from, to, ...others }: ApprovedFilter): void {
  const usual = usualPeriod(host);
  // On 2026-07-15 the untouched period stores no dates, so the next day ends on the 16th. A start
  // of 2026-07-05 with the usual end stores just that start. Once the end itself is chosen, both
  // dates are stored, even a start equal to the usual one, because a fixed period must not get a
  // new start next month.
  const period = to === usual.to ? { ...(from !== usual.from && { from }) } : { from, to };
  if (storageKey(host)) writeStoredJson(storageKey(host), { ...period, ...others });
}

export function journalAddress(
  { from, to, city, kind, search, category, author, office }: ApprovedFilter,
  cursor = "",
): string {
  const query = { limit: "50", from, to, city, kind, q: search, category, author, office: office ? "1" : "", cursor };
  // Blank values are dropped after trimming, so a search of spaces sends no q, an unticked office
  // sends nothing, and the first page goes without a cursor.
  const set = Object.entries(query).flatMap(([key, value]) => (value.trim() ? [[key, value.trim()]] : []));
  return withQuery("/api/expenses/approved-all", Object.fromEntries(set));
}
