// A manager who goes out shooting records the checks of their own shift here, without the workday's cards.
import type { Html } from "../../contracts/html";
import { whileDisabled } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { expose, globals } from "../../lib/globals";
import { accepted, readJson, sendJson } from "../../lib/net/api";
import { newClientKey } from "../../lib/net/client-key";
import { server } from "../../lib/net/direct";
import { asNumber, asRecord, asRecords, asText, errorMessage } from "../../lib/parse";

/**
 * Picked up once when the module loads, so globals must already hold both by then.
 */
const { elements, state } = globals;

/**
 * Four minutes, counted from the failed attempt.
 */
const RETRY_KEY_LIFE_MS = 240_000;

interface OwnCheck {
  amount: number;
  at: string;
  deletion?: { hasReason: boolean; by: string };
}

/**
 * Zero and the empty string mean there is nothing to show: no streak is drawn as a dash, and no
 * rank hides its element.
 */
interface OwnShift {
  total: number;
  count: number;
  streakDays: number;
  rank: string;
  checks: OwnCheck[];
}

/**
 * One shared object, so it must not be changed in place. A new check goes into a new array for
 * this reason.
 */
const NO_SHIFT: OwnShift = { total: 0, count: 0, streakDays: 0, rank: "", checks: [] };

/**
 * What the dialog shows now. recordCheck builds the next state on top of it.
 */
let shift = NO_SHIFT;
/**
 * Number of the latest read started. An answer that carries a smaller number is dropped.
 */
let newestRead = 0;
/** The check whose answer never came. The same amount again is the same check, and the server knows it by its key. */
let unconfirmed: { key: string; amount: number; city: string; at: number } | undefined;

function chosenCity(): string {
  return elements.photogCity?.value ?? "";
}

/**
 * The default is worked out at each call. A city is passed where the amount may belong to another
 * one than is now chosen, since the currency depends on it.
 */
function money(amount: number, city = chosenCity()): string {
  return globals.formatCityMoney(amount, city);
}

function checkHtml({ amount, at, deletion }: OwnCheck): Html {
  const note = deletion?.hasReason ? "Удалён · причина сохранена в журнале" : "Удалён · причина не указана";
  return html`<li class="photog-check${deletion && " is-voided"}">
    ${icon("receipt-text")}<b class="amount">${money(amount)}</b><span class="caption">${at}</span>
    ${deletion && html`<span class="note"><span>${note}</span>${deletion.by && html` · <span data-i18n-skip>${deletion.by}</span>`}</span>`}
  </li>`;
}

function showShift(next: OwnShift): void {
  shift = next;
  paintText(elements.photogTotalVal, money(shift.total));
  paintText(elements.photogCount, String(shift.count));
  // Guards against dividing by zero: 4500 over 3 checks shows 1500, and an empty shift shows 0,
  // not NaN.
  paintText(elements.photogAvg, money(shift.count ? shift.total / shift.count : 0));
  paintText(elements.photogStreak, shift.streakDays ? String(shift.streakDays) : "—");
  paintText(elements.photogRank, shift.rank);
  elements.photogRank?.toggleAttribute("hidden", !shift.rank);
  paint(elements.photogChecks, html`${shift.checks.map(checkHtml)}`);
}

/**
 * Missing fields don't break it: without a label the rank is empty, and without an emotion the
 * flame stands in. newRank is filled only when this very answer reports a rise.
 */
function parseGame(value: unknown) {
  const game = asRecord(value);
  const label = asText(asRecord(game.rank).label);
  return {
    streakDays: asNumber(game.streakDays),
    rank: label && `${asText(game.emotion) || "🔥"} ${label}`,
    newRank: game.rankUp ? label : "",
    milestone: asNumber(game.milestone),
  };
}

function parseCheck(check: Record<string, unknown>): OwnCheck {
  const deletion = { hasReason: Boolean(check.deletionReason), by: asText(check.deletedBy) };
  // A check that is not voided gets no deletion, and checkHtml goes by its presence to mark the
  // check and show the note.
  return { amount: asNumber(check.amount), at: asText(check.at), deletion: check.voided ? deletion : undefined };
}

async function loadPhotographerShift(city: string): Promise<void> {
  if (!city) return;
  const read = ++newestRead;
  // A lost connection becomes undefined here instead of an exception, so it can be reported after
  // the check for a newer read.
  const answer = await readJson(server, "/api/photographer/shift", { city }).catch(() => undefined);
  // Comes before the messages too, so an outdated failure stays silent. If read 4 answers after
  // read 5 has started, nothing of it is shown.
  if (read !== newestRead || city !== chosenCity()) return;
  if (!answer) return globals.showToast("Связь прервалась — чек можно внести после восстановления", "warn");
  const { response, reply } = answer;
  if (!response.ok || !reply.ok)
    return globals.showToast(reply.error || "Не удалось загрузить смену фотографа", "warn");
  const { streakDays, rank } = parseGame(reply.game);
  const checks = asRecords(reply.checks).map(parseCheck);
  showShift({ total: asNumber(reply.shiftTotal), count: asNumber(reply.count), streakDays, rank, checks });
}

function showChosenCity(): void {
  // Clears first: the old figures belong to another city and would otherwise stay until the
  // answer, or for good if it fails.
  showShift(NO_SHIFT);
  loadPhotographerShift(chosenCity());
}

function openPhotographerDialog(): void {
  const { photogCity, photogAmount, photographerDialog } = elements;
  if (!photogCity || !photogAmount) return;
  document.getElementById("profileMenu")?.toggleAttribute("hidden", true);
  // The options must be in place before showChosenCity, which reads the city from this list.
  photogCity.replaceChildren(
    ...state.cities.map(({ code, title }) => new Option(title || code, code, false, code === globals.currentCity())),
  );
  photogAmount.value = "";
  showChosenCity();
  photographerDialog?.showModal();
  // Comes after showModal, which moves the focus itself on opening.
  photogAmount.focus();
}

function keyFor(amount: number, city: string): string {
  const last = unconfirmed;
  // All three must match. If 1500 fails at 10:00:00, the same sum in the same city at 10:03:59
  // repeats the key, and at 10:04:00 it gets a new one. Without an earlier failure the first
  // comparison is already false.
  const isRetry = last?.amount === amount && last.city === city && Date.now() - last.at < RETRY_KEY_LIFE_MS;
  return isRetry ? last.key : newClientKey();
}

/**
 * Catches nothing: a failed request has to reach punchPhotographerCheck, which keeps the key for
 * the repeat.
 */
async function recordCheck(amount: number, city: string, key: string): Promise<void> {
  const body = { city, amount, client_key: key, full_name: state.profile?.full_name ?? "" };
  const reply = accepted(await sendJson(server, "POST", "/api/photographer/check", body), "Ошибка");
  // The dialog was closed meanwhile and opened again for another city, whose figures this answer is not.
  if (city !== chosenCity())
    return globals.showToast(`Чек ${money(amount, city)} · смена ${money(asNumber(reply.shiftTotal), city)}`);
  const { streakDays, rank, newRank, milestone } = parseGame(reply.game);
  // If the answer has no total, the amount is added to the one on screen.
  const total = asNumber(reply.shiftTotal, shift.total + amount);
  // Empty for a check that the server knew already, so neither the list nor the count grows by a
  // repeat.
  const added = reply.dedup ? [] : [{ amount, at: asText(asRecord(reply.check).at) }];
  const checks = [...added, ...shift.checks];
  showShift({ total, count: shift.count + added.length, streakDays, rank: rank || shift.rank, checks });
  // Also outdates a read from before this check, and lists a check that the server knew already.
  loadPhotographerShift(city);

  // One message per check: a new rank goes before a milestone, and a milestone before the plain
  // sum.
  if (newRank) globals.showToast(`🎉 Новый ранг: ${newRank}`);
  else if (milestone) globals.showToast(`🔥 Рубеж ${money(milestone)}!`);
  else globals.showToast(`Чек ${money(amount)} · смена ${money(total)}`);
}

async function punchPhotographerCheck(): Promise<void> {
  const { photogAmount: field, photogPunch, photogCity } = elements;
  const city = chosenCity();
  if (!city || !field) return globals.showToast("Выбери город съёмки");
  const typed = field.value;
  // Without its blanks: «1 500» would be read as 1.
  const amount = Number.parseInt(typed.replace(/\s/g, ""), 10);
  field.focus();
  // Written as a negation so that NaN, which an empty or wordy field gives, is refused along with
  // zero and negative numbers.
  if (!(amount > 0)) return globals.showToast("Сумма чека — число больше нуля");

  // Chosen before sending, so that the catch below can store the very key that went out.
  const key = keyFor(amount, city);
  try {
    // The city is locked along with the button, so it can't be switched under a check that is on
    // its way.
    await whileDisabled([photogPunch, photogCity], () => recordCheck(amount, city, key));
    // From here on the same sum is a new sale and gets a new key.
    unconfirmed = undefined;
    // Keeps what was typed while the request ran, which is probably the next check.
    if (field.value === typed) field.value = "";
  } catch (error) {
    unconfirmed = { key, amount, city, at: Date.now() };
    globals.showToast(errorMessage(error, "Ошибка"), "error");
  }
}

/**
 * Must run once: the submit handler is a new function at each call, and a second one would send
 * each check twice.
 */
function wirePhotographerDialog(): void {
  elements.openPhotographerMode?.addEventListener("click", openPhotographerDialog);
  elements.photogCity?.addEventListener("change", showChosenCity);
  elements.photographerForm?.addEventListener("submit", (event) => {
    event.preventDefault();
    punchPhotographerCheck();
  });
}

expose({ wirePhotographerDialog, openPhotographerDialog, loadPhotographerShift, punchPhotographerCheck });
