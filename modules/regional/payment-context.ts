// The way from a chat's card to the payout that it is about.
import type { StillCurrent } from "../../contracts/globals/shell";
import type { RegionalRole } from "../../contracts/network-today";
import { gamifReduceMotion } from "../../lib/dom/less-motion";
import { isIsoDate } from "../../lib/domain/dates";
import { receiptActor } from "../../lib/domain/receipts";
import type { Region } from "./context";
import { kindOf } from "./payments/lookups";

interface PaymentContext {
  city: string;
  /** "YYYY-MM-DD" */
  date: string;
  /** "YYYY-MM", of the same date. */
  month: string;
  payoutKind: RegionalRole;
  /** The manager's account number. */
  regionalUid: string | number;
  /** False once the person has turned to something else. */
  canContinue?: StillCurrent;
}

declare global {
  interface Globals {
    /** Opens the region at one payout and outlines it. Rejects with words for the person when it cannot be shown. */
    openPaymentContext(context: PaymentContext): Promise<true>;
  }
}

const CHANGED = "Контекст изменился. Откройте карточку ещё раз";

function isPayout({ city, date, month, payoutKind, regionalUid }: PaymentContext): boolean {
  const isPlace = /^[a-z0-9_-]{1,32}$/.test(city) && isIsoDate(date) && month === date.slice(0, 7);
  return isPlace && ["regional", "director"].includes(payoutKind) && /^[1-9]\d*$/.test(String(regionalUid));
}

function hasUnsavedText({ root, drafts }: Region): boolean {
  const unsaved = new Set(drafts.unsaved());
  const forms = [...root.querySelectorAll<HTMLElement>("[data-region-view]:not([hidden]) [data-draft]")];
  return forms.some((form) => form.ariaBusy === "true" || unsaved.has(form.dataset.draft ?? ""));
}

/** The answer to anybody else's question would be a 403, and that erases what the device has saved. */
function mayLookAt({ host: { state } }: Region, uid: string): boolean {
  const { profile } = state;
  return profile?.can_approve === true || profile?.can_view_all === true || String(profile?.id) === uid;
}

function outline(row: HTMLElement, { city, date, payoutKind }: PaymentContext): void {
  row.tabIndex = -1;
  row.classList.add("region-context");
  row.ariaLabel = `Выплата из чата: ${city}, ${date}, ${payoutKind === "director" ? "РегДир" : "регионал"}`;
  row.focus({ preventScroll: true });
  row.scrollIntoView({ block: "center", behavior: gamifReduceMotion() ? "instant" : "smooth" });
}

/** `settled` resolves once no read of the month is under way. */
export function createPaymentContext(region: Region, settled: () => Promise<unknown>) {
  const { host, root } = region;
  let newest = 0;

  return async function openPaymentContext(context: PaymentContext): Promise<true> {
    const asked = { ...context, city: context.city.trim().toLowerCase() };
    const { city, date, month, payoutKind, canContinue = () => true } = asked;
    const uid = String(asked.regionalUid);
    const actor = receiptActor(host.state);
    if (!actor || !canContinue() || !isPayout(asked)) throw new Error("Не удалось определить выплату из карточки");
    if (hasUnsavedText(region)) throw new Error("Сначала сохраните изменения в регионе");
    if (!mayLookAt(region, uid)) throw new Error("Эта выплата недоступна в текущем регионе");

    newest += 1;
    const turn = newest;
    const isWanted = () => turn === newest && receiptActor(host.state) === actor && canContinue();
    if (host.state.route !== "regional") await host.navigate("regional");
    if (!isWanted() || host.state.route !== "regional") throw new Error(CHANGED);
    await region.choose({ view: "transfers", uid, month, date, isRunningDay: false });
    // The router's own read or a live one may have taken the place of this one.
    await settled();
    const chosen = region.selected();
    const isSame = chosen.view === "transfers" && chosen.uid === uid && chosen.month === month;
    if (!isWanted() || host.state.route !== "regional" || !isSame) throw new Error(CHANGED);

    const data = region.month();
    const isRead = region.isConfirmed() && data?.loadedSections.includes("salaryTransfers");
    const payout = data?.regional.salaryTransfers?.find(
      (row) => row.city === city && row.date === date && kindOf(row) === payoutKind,
    );
    const row = root.querySelector<HTMLElement>(`[data-reg-salary-row="${city}:${date}:${payoutKind}"]`);
    if (!isRead || !payout || !row) throw new Error("Эта выплата недоступна в текущем регионе");
    for (const earlier of root.querySelectorAll(".region-context")) earlier.classList.remove("region-context");
    outline(row, asked);
    return true;
  };
}
