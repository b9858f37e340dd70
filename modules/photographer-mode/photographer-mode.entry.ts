// A manager who goes out shooting records the checks of their own shift here, from any screen.
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { defineEntry } from "../../lib/define-entry";
import { setMenuOpen } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paint, paintText } from "../../lib/dom/paint";
import { mayWriteWorkday } from "../../lib/domain/account-roles";
import { dayAndMonth } from "../../lib/domain/calendar";
import { knownCheckText } from "../../lib/domain/checks";
import { citiesInUse } from "../../lib/domain/cities-in-use";
import { cityFacts } from "../../lib/domain/city";
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { isMoneyText } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { readJson } from "../../lib/net/api";
import { server } from "../../lib/net/direct";
import { serverNow } from "../../lib/net/server-clock";
import { asNumber } from "../../lib/parse";
import { createCommand } from "../../lib/screen/command";
import { createFormDialog } from "../../lib/screen/form-dialog";
import type { Fields } from "../../lib/screen/form-fields";
import { refusal } from "../../lib/screen/outcome";
import { checkHtml, NO_SHIFT, type OwnShift, parseGame, parseShift, withCheck } from "./own-shift";

/** For this long the same amount after a lost answer is the same check, and the server knows it by its key. */
const RETRY_KEY_LIFE_MS = 240_000;

const EQUAL_UNDER_WAY = "Такой же чек ещё отправляется — повтори через несколько секунд";

const typedEarlier = (day: string) =>
  `Сумма введена ${day}. Ещё раз «Пробить чек» запишет её сегодня. Чек за тот день внеси в «Рабочем дне».`;

/** Whole units; kopecks are dropped. */
function typedAmount(fields: Fields): number {
  const typed = fields.text("amount");
  // Without its blanks and invisible marks: «1 500» would be read as 1. So would «1.500», which may mean either.
  const amount = isMoneyText(typed) ? Number.parseInt(typed.replace(/[^\d.,-]/g, ""), 10) : 0;
  return amount > 0 ? amount : fields.refuse("Сумма чека — число больше нуля", "amount");
}

function createQuickCheck(host: Host): () => void {
  const elements = findElements({
    photographerDialog: "dialog",
    photogCity: "select",
    photogAmount: "input",
    photogTotalVal: "element",
    photogCount: "element",
    photogAvg: "element",
    photogStreak: "element",
    photogRank: "element",
    photogChecks: "element",
  });
  const { photogCity, photogAmount } = elements;
  const money = (amount: number, city = photogCity.value) => globals.formatCityMoney(amount, city);
  const punch = createCommand(
    { state: host.state, transport: server },
    {
      failure: "Ошибка",
      keyField: "client_key",
      keyLifeMs: RETRY_KEY_LIFE_MS,
      keepAs: "tarkel:own-check",
      keepOnDevice: true,
    },
  );
  let shift = NO_SHIFT;
  let newestRead = 0;
  let typedAt = 0;

  function showShift(next: OwnShift): void {
    shift = next;
    paintText(elements.photogTotalVal, money(shift.total));
    paintText(elements.photogCount, String(shift.count));
    paintText(elements.photogAvg, money(shift.count ? shift.total / shift.count : 0));
    paintText(elements.photogStreak, shift.streakDays ? String(shift.streakDays) : "—");
    paintText(elements.photogRank, shift.rank);
    elements.photogRank.hidden = !shift.rank;
    paint(elements.photogChecks, html`${shift.checks.map((check) => checkHtml(check, money))}`);
  }

  async function loadPhotographerShift(city: string): Promise<void> {
    if (!city) return;
    const read = ++newestRead;
    const answer = await readJson(server, "/api/photographer/shift", { city }).catch(() => undefined);
    if (read !== newestRead || city !== photogCity.value) return;
    if (!answer) host.toast("Связь прервалась — чек можно внести после восстановления", "warn");
    else if (answer.response.ok && answer.reply.ok) showShift(parseShift(answer.reply));
    else host.toast(answer.reply.error || "Не удалось загрузить смену фотографа", "warn");
  }

  function showChosenCity(): void {
    showShift(NO_SHIFT);
    void loadPhotographerShift(photogCity.value);
  }

  function showCheck(amount: number, city: string, reply: Reply): void {
    // The dialog may have been closed meanwhile and opened for another city, whose figures this answer is not.
    const isShown = city === photogCity.value;
    if (isShown) showShift(withCheck(shift, amount, reply));
    // Also outdates a read from before this check, and lists a check that the server knew already.
    if (isShown) void loadPhotographerShift(city);
    const { newRank, milestone } = parseGame(reply.game);
    const total = isShown ? shift.total : asNumber(reply.shiftTotal);
    if (reply.dedup) host.toast(knownCheckText(money(amount, city)), "warn");
    else if (newRank) host.toast(`🎉 Новый ранг: ${newRank}`);
    else if (milestone) host.toast(`🔥 Рубеж ${money(milestone, city)}!`);
    else host.toast(`Чек ${money(amount, city)} · смена ${money(total, city)}`);
  }

  /** The server records on the running day, and a laptop can wake in the morning with last night's sum still typed. */
  function demandToday(fields: Fields, city: string): void {
    const { timezone } = cityFacts(host.state.cities, city);
    const date = cityOperationalDateIso(timezone, new Date(typedAt));
    if (date === cityOperationalDateIso(timezone)) return;
    // Whoever presses again means today.
    typedAt = serverNow();
    fields.refuse(typedEarlier(dayAndMonth(date)), "amount");
  }

  const dialog = createFormDialog(host, elements.photographerDialog, {
    guard: false,
    backdrop: false,
    closesWhileSending: true,
    staysOpen: () => true,
    fill() {
      photogCity.replaceChildren(
        ...citiesInUse(host.state.cities).map(({ code, title }) => new Option(title || code, code)),
      );
      // Nothing is chosen in an archived city: a check must not land in another one unasked.
      photogCity.value = host.city.code();
      typedAt = serverNow();
      showChosenCity();
    },
    read(fields) {
      const city = fields.text("city", "Выбери город съёмки");
      const amount = typedAmount(fields);
      demandToday(fields, city);
      return { city, amount, typed: photogAmount.value };
    },
    async send({ city, amount }) {
      photogAmount.focus();
      const body = { city, amount, full_name: host.state.profile?.full_name ?? "" };
      // Another check that gets through meanwhile does not make the repeat of this one a second sale.
      const outcome = await punch.send({ path: "/api/photographer/check", body, about: `${city} ${amount}` });
      // Opened anew meanwhile, the dialog may be about the next customer, who has paid the same.
      return outcome.kind === "ignored" ? refusal(EQUAL_UNDER_WAY) : outcome;
    },
    onSending: (isSending) => photogCity.toggleAttribute("disabled", isSending),
    blame: () => "amount",
    failed({ message, kind }, { isLate, values }) {
      if (!isLate) host.toast(message, "error");
      // It may have been recorded, and must show before another sum is entered in its place.
      const isShown = values.city === photogCity.value;
      if (kind === "unanswered" && isShown && navigator.onLine) void loadPhotographerShift(values.city);
    },
    success: false,
    done(outcome, { values, isLate }) {
      if (!isLate && photogAmount.value === values.typed) photogAmount.value = "";
      if (outcome.kind === "accepted") showCheck(values.amount, values.city, outcome.reply);
    },
  });
  photogCity.addEventListener("change", showChosenCity);
  photogAmount.addEventListener("input", () => {
    typedAt = serverNow();
  });

  return () => {
    setMenuOpen("profileMenu", "profileButton", false);
    dialog.open();
    photogAmount.focus();
  };
}

export default defineEntry({
  startsFor: ["manager"],
  offers: ["openPhotographerDialog"],
  mount(host) {
    const openPhotographerDialog = createQuickCheck(host);
    return {
      openPhotographerDialog,
      start() {
        const { openPhotographerMode: menuItem } = findElements({ openPhotographerMode: "button" });
        menuItem.hidden = !mayWriteWorkday(host.state.profile) || globalThis.TarkelObserverMode?.isReadOnly() === true;
        menuItem.addEventListener("click", openPhotographerDialog, { signal: host.signal });
      },
    };
  },
});
