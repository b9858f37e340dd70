/**
 * What every tab of the cabinet stands on: whose cabinet it is, its city, day and money, and the read scope.
 *
 *   const host = cabinetHost(appHost);
 *   const week = createRead(host, { url: () => myUrl("/api/my/week-stats"), parse, paint, failure });
 *   onShiftMoneyChanged(host, () => week.refresh());
 *   const tab: PortalTab = { open: week.load, refresh: week.refresh };
 */
import type { StillCurrent } from "../../contracts/globals/shell";
import type { Host } from "../../contracts/host";
import type { PortalEmployee, PortalHomeContext } from "../../contracts/portal";
import { actingProfile } from "../../lib/acting-profile";
import { isRendered } from "../../lib/dom/dom";
import { cityFacts } from "../../lib/domain/city";
import { cityDateIso, cityOperationalDateIso } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { asText } from "../../lib/parse";
import { currencySign as signOf } from "../../lib/screen/money-field";

const PREVIEW_REFUSAL = "Просмотр как фотограф — запись недоступна";

const FIELD = 'input, select, textarea, [contenteditable="true"]';

let portalChatRequest = 0;

/** Makes every read that is under way stale, and answers whether this is still the latest such move. */
export function beginPortalMove(): StillCurrent {
  const move = ++portalChatRequest;
  return () => move === portalChatRequest;
}

export function portalPerson(): PortalEmployee {
  const { state } = globals;
  if (state.portalAs) return state.portalPreviewEmployee ?? {};
  const { employee_id, full_name, city } = state.profile ?? {};
  return state.portalEmployee ?? { employee_id, full_name, city, has_avatar: false };
}

/** A photographer's profile describes their city; a manager in a preview has it in the city list. */
export function portalCity() {
  const { state } = globals;
  const { portalAs, cities } = state;
  const profile = actingProfile();
  const code = (portalAs ? portalPerson().city || state.summaryCity : profile?.city) ?? "";
  const own = {
    code,
    title: profile?.city_title ?? "",
    timezone: profile?.timezone,
    currency_code: profile?.currency_code,
  };
  return { code, ...cityFacts(portalAs ? cities : [own], code) };
}

export function portalTz(): string {
  return portalCity().timezone;
}

/** The calendar date. The shift's business date is the server's to say. */
export function portalTodayIso(): string {
  return cityDateIso(portalTz());
}

/** Of another city only the code is known here, so a reply that names one brings its title. */
export function portalCityName(code: string | undefined): string {
  const own = portalCity();
  return code === own.code ? own.title : (globals.state.cities.find((city) => city.code === code)?.title ?? code ?? "");
}

/** Whole units in the currency of the cabinet's city. */
export function fmtRub(amount: unknown): string {
  return formatAmount(amount, portalCity().currency, "ru-RU");
}

export function signedMoney(amount: number): string {
  return amount > 0 ? `+${fmtRub(amount)}` : fmtRub(amount);
}

export function currencySign(): string {
  return signOf(portalCity().currency);
}

export function portalProfileReadOnly(): boolean {
  const { state } = globals;
  return Boolean(state.portalAs) && !state.profile?.testWrite;
}

/** Every write asks this first. True when the person has been told that a preview cannot write. */
export function refusesInPreview(host: Pick<Host, "toast">): boolean {
  if (portalProfileReadOnly()) host.toast(PREVIEW_REFUSAL, "warn");
  return portalProfileReadOnly();
}

/** The address of the photographer's own data; in a preview, of the previewed one's. */
export function myUrl(path: string, query?: Record<string, string>): string {
  return globals.withPortalAs(query ? withQuery(path, query) : path);
}

export function portalHomeContext(): PortalHomeContext {
  const { state } = globals;
  const { profile } = state;
  const person = asText(profile?.employee_id || profile?.emp_id || profile?.id || profile?.username || "self");
  const key = JSON.stringify([state.portalAs || "self", person, profile?.city ?? "", portalTodayIso()]);
  return { key, readOnly: portalProfileReadOnly(), tab: state.portalTab || "today" };
}

export function shownPortalView(): HTMLElement | null {
  return document.querySelector("#portalRoot [data-portal-view]:not([hidden])");
}

function hasFocusedField(container: Element): boolean {
  return container.contains(document.activeElement) && Boolean(document.activeElement?.matches(FIELD));
}

/** A gallery's review is kept fresh while it is only being read. */
function holdsRefresh(dialog: Element): boolean {
  if (globals.state.portalTab !== "photos" || dialog.id !== "portalGalleryReviewDialog") return true;
  const answer = dialog.querySelector<HTMLTextAreaElement>("[data-pgr-reply-body]")?.value.trim();
  return hasFocusedField(dialog) || Boolean(answer || dialog.querySelector("button:disabled"));
}

export function portalViewEditing(): boolean {
  if ([...document.querySelectorAll("dialog[open]")].some(holdsRefresh)) return true;
  const view = shownPortalView();
  if (!view) return false;
  const isBusy = view.querySelector('[aria-busy="true"], [data-uploading="true"]') !== null;
  return isBusy || hasFocusedField(view) || [...view.querySelectorAll(".gallery-progress")].some(isRendered);
}

/** The tab and the periods that the photographer has chosen. */
export function cabinetSelection(): unknown[] {
  const { portalTab, portalWeek, portalMonth, portalDecade, portalGamifPeriod, ptopPeriod, ptopScope } = globals.state;
  return [portalTab, portalWeek, portalMonth, portalDecade, portalGamifPeriod, ptopPeriod, ptopScope];
}

function scopeKey(): string {
  const { profile, portalMode, bootHalted } = globals.state;
  const person = [portalChatRequest, portalHomeContext().key, profile, portalMode, bootHalted];
  return JSON.stringify([person, cabinetSelection()]);
}

/** Taken before a read, asked after every wait. A quiet scope is also false while something is being edited. */
export function captureReadScope({ quiet = false } = {}): StillCurrent {
  const { state } = globals;
  const { profile } = state;
  const key = scopeKey();
  if (!profile?.role) {
    const isSamePerson = globals.captureStay();
    return () => isSamePerson() && scopeKey() === key;
  }
  const actor = asText(profile?.accountId ?? profile?.aid ?? profile?.id ?? profile?.uid ?? profile?.employee_id);
  const isKnown = actor.trim() !== "" && !state.bootHalted;
  return () => isKnown && state.profile === profile && scopeKey() === key && !(quiet && portalViewEditing());
}

/** The host as the cabinet needs it: `capture` is the read scope, `city` the photographer's. */
export function cabinetHost(host: Host): Host {
  return {
    ...host,
    capture: captureReadScope,
    city: {
      ...host.city,
      code: () => portalCity().code,
      title: () => portalCity().title,
      timezone: portalTz,
      currency: () => portalCity().currency,
      locale: () => portalCity().locale,
      today: portalTodayIso,
      businessDate: () => cityOperationalDateIso(portalTz()),
    },
  };
}

const shiftMoneyReaders = new Set<() => unknown>();

/** The server has confirmed a check, a correction or a sale: whatever shows the shift's money reads again. */
export function onShiftMoneyChanged({ signal }: { signal: AbortSignal }, read: () => unknown): void {
  shiftMoneyReaders.add(read);
  signal.addEventListener("abort", () => shiftMoneyReaders.delete(read));
}

/** Nobody need wait for it; it ends once everything has been read. */
export async function announceShiftMoney(): Promise<void> {
  const reads = await Promise.allSettled([...shiftMoneyReaders].map(async (read) => read()));
  for (const read of reads)
    if (read.status === "rejected") console.warn("[portal] money was not read again", read.reason);
}
