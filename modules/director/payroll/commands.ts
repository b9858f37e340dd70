// Naming a city's leader, and marking a day's salary as paid. Neither waits on the device.
import type { Reply } from "../../../contracts/reply";
import { formatDayShort, isIsoDate } from "../../../lib/domain/dates";
import { dirbLeaderSalaryMessage } from "../../../lib/domain/leader-salary";
import { globals } from "../../../lib/globals";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { alsoDue } from "../../../lib/screen/appointment";
import { createCommand } from "../../../lib/screen/command";
import { saveRow } from "../../../lib/screen/mine-or-theirs";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import type { Director } from "../context";
import { dirFinanceReadOnly } from "../finance/access";
import { type CityRow, creditText, currencyOf } from "./leader";
import { signedMoney } from "./section";

/** The card must not look unassigned until the month is read again. */
function showAssigned(row: CityRow, tgId: number, listedName: string, reply: Reply): void {
  // Updates the row of the current summary in place. The reply may name the leader only in part;
  // gaps are filled from the candidate, then from the name in the list.
  const leader = asRecord(reply.leader);
  // Only an explicit false counts as unlinked; a reply without the field is taken as linked.
  const isLinked = leader.employeeLinked !== false;
  // Has to come before the search below, which finds the new leader by this `selected` flag.
  row.leaderCandidates = row.leaderCandidates?.map((each) => ({ ...each, selected: each.tgId === tgId }));
  const candidate = row.leaderCandidates?.find(({ selected }) => selected);
  const fullName = asText(leader.fullName) || candidate?.fullName || listedName || "Руководитель";
  const avatar = candidate?.avatar ?? "";
  row.leaders = [{ tgId, username: asText(leader.username) || (candidate?.username ?? ""), fullName, avatar }];
  row.leaderSalaryEmployeeLinked = isLinked;
  row.leaderSalaryEmployeeLinkState = asText(leader.employeeLinkState) || (isLinked ? "linked" : "missing");
  row.leaderSalaryResolved = true;
  row.leaderSalaryLeader = { name: fullName, avatar };
}

/**
 * A difference from reconciliation is told first, even for a repeated request. It comes in minor
 * units: 1500 is shown as 15.
 */
function paidText(reply: Reply, currency: string): string {
  const delta = asNumber(asRecord(reply.mark).reconciliationDeltaMinor);
  if (delta) return `Выплата записана · сверка ${signedMoney(delta / 100, currency)}`;
  return reply.idempotentReplay === true ? "Выплата уже была записана" : "Выплата руководителю записана";
}

export function createLeaderCommands(director: Director) {
  const { host, reads } = director;
  const { state } = host;
  const assignment = createCommand(host, { failure: "", keyField: false });
  const payment = createCommand(host, { failure: "" });
  // Shared by both commands, so while one of them runs for a city, the cards can switch off the
  // buttons of both.
  const busyCities = new Set<string>();
  // A function and not a value, because access is asked again after the dialogs.
  const isReadOnly = () => dirFinanceReadOnly(state, reads.data);
  const managesUsers = () => state.profile?.can_manage_users === true && !state.profile.read_only_admin;
  // Searches the summary afresh at each call, since a re-read may have replaced the rows while a
  // command was waiting.
  const rowOf = (code: string) => director.summary()?.byCity.find(({ city }) => city === code);

  /** The city's buttons stay off until `settle` has ended: before the re-read they show an amount that is paid. */
  async function settled(
    city: string,
    sending: Promise<Outcome | undefined>,
    settle: (outcome: Outcome) => Promise<unknown>,
  ) {
    busyCities.add(city);
    director.repaint();
    // The awaits inside this block matter: returning a bare promise would run `finally` at once
    // and free the buttons before the re-read ends.
    try {
      const outcome = await sending;
      // They took the colleague's leader.
      if (!outcome) return await reads.loadDir(true);
      // A failure is reported here, but `settle` still runs, so each `settle` has to check the
      // outcome's kind itself.
      if (isFailed(outcome)) host.toast(dirbLeaderSalaryMessage(outcome.code, outcome.message), "error");
      await settle(outcome);
    } finally {
      // Runs after a thrown error too; otherwise the city's buttons would stay off.
      busyCities.delete(city);
      director.repaint();
    }
  }

  // Order of steps: access, the choice, the question, access again, then sending. Nothing is
  // marked busy before the user agrees.
  async function assignDirbCityLeader(button: HTMLElement): Promise<unknown> {
    const { city = "" } = button.dataset;
    if (isReadOnly()) return;
    // Whoever manages users is taken to the team editor, and this command sends nothing.
    if (managesUsers()) return globals.openTeamAccessCity(city, { section: "appointments" });
    const list = button.closest(".dirb-leader-assign")?.querySelector("select");
    const [tgId, name] = [list?.value.trim() ?? "", list?.selectedOptions[0]?.text.trim() ?? ""];
    // The id must consist of digits only, so an empty choice stops here as well.
    if (!city || !/^\d+$/.test(tgId)) return host.toast("Выберите руководителя города", "error");
    const candidates = rowOf(city)?.leaderCandidates ?? [];
    const nameOfId = (id: string) => candidates.find((each) => String(each.tgId) === id)?.fullName ?? id;
    // The leader this user saw as selected, or an empty string for none. It goes to `saveRow`
    // beside the new choice, so that a colleague's change in the meantime can be told apart.
    const seen = { tgId: String(candidates.find(({ selected }) => selected)?.tgId ?? "") };
    if (tgId === seen.tgId) return host.toast("Этот человек уже назначен");
    const person = name || `ID ${tgId}`;
    const currency = currencyOf(rowOf(city));
    const due = await alsoDue(host, { city, post: "admin", person, currency, control: button });
    const question = `Назначить руководителем города: ${person}?`;
    const rest = "Роли в чатах и региональные назначения не изменятся.";
    // `due` may be empty and is then left out of the question. Access is checked once more because
    // it can change while the dialog is open.
    if (!(await host.confirm([question, due, rest].filter(Boolean).join(" "))) || isReadOnly()) return;
    const sending = saveRow(
      host,
      { mine: { tgId }, seen },
      (leader) => nameOfId(leader.tgId),
      (body) => assignment.send({ path: "/api/director/city-leader", body: { city, ...body }, about: city }),
    );
    return settled(city, sending, async (outcome) => {
      if (outcome.kind !== "accepted") return;
      // Looked up again, because the row read before the question may no longer belong to the
      // current summary.
      const row = rowOf(city);
      if (row) showAssigned(row, Number(tgId), name, outcome.reply);
      host.toast(`Руководитель города: ${person}`, "success");
      // With the board closed the re-read is skipped; the assignment has been accepted all the
      // same.
      if (!director.isOpen()) return;
      await reads.loadDir(true);
      // The assignment is already stored at this point, so a failed refresh is a warning and not
      // an error.
      if (reads.data._dirRefreshError)
        host.toast("Назначение сохранено. Не удалось обновить расчёт — нажмите «Обновить».", "warn");
    });
  }

  async function markDirbLeaderSalary(button: HTMLElement): Promise<unknown> {
    // The visit is captured before the first await, so that later checks can tell whether the user
    // has moved on.
    const [summary, sameVisit] = [director.summary(), host.capture()];
    if (isReadOnly() || !summary?.capabilities.canMarkLeaderSalary) return;
    const { city = "", date, amountMinor, paidMinor, leaderName } = button.dataset;
    const expectedAmountMinor = Number(amountMinor);
    // A missing amount becomes NaN and is refused, and so is 0. A negative amount passes: it is
    // money to be returned.
    if (!city || !isIsoDate(date) || !Number.isSafeInteger(expectedAmountMinor) || !expectedAmountMinor)
      return host.toast("Не удалось определить выплату руководителя", "error");
    const currency = currencyOf(rowOf(city));
    // Called once for the credit text and again after the dialog, when the day may have changed.
    const known = () => rowOf(city)?.leaderSalaryDays?.find((salaryDay) => salaryDay.date === date);
    const credit = creditText(known(), currency);
    // The sign goes into the wording and not into the sum: -150000 minor units are asked about as
    // a return of 1500.
    const [amount, day] = [globals.formatMoney(Math.abs(expectedAmountMinor) / 100, currency), formatDayShort(date)];
    const isReturn = expectedAmountMinor < 0;
    const question = isReturn
      ? `Отметить возврат: ${leaderName}, ${amount} за ${day}?`
      : `Отметить выплату: ${leaderName}, ${amount} за ${day}?`;
    const warning = "Сумма и получатель зафиксируются снимком и не будут переписаны задним числом.";
    const isAgreed = await host.confirm([question, credit && `${credit}.`, warning].filter(Boolean).join(" "));
    // Consent alone is not enough: the same visit must still be open and writing still allowed.
    if (!isAgreed || !sameVisit() || isReadOnly()) return;
    // The month may have been read again under the question. What the server alone has heard of, it judges itself.
    if (known()?.leaderName.trim() !== leaderName) return host.toast(dirbLeaderSalaryMessage(""), "error");

    // With what the day had been paid: an equal rest after a correction is another payout, and no repeat of a lost one.
    const expected = { expectedAmountMinor, expectedPaidMinor: Number(paidMinor), expectedLeader: leaderName };
    const body = { city, date, paid: true, ...expected };
    const sending = payment.send({ path: "/api/director/city-leader-salary/mark", body, about: city });
    return settled(city, sending, async (outcome) => {
      // Judged after the reply, since the user may have left while the request was on its way.
      const isCurrent = sameVisit() && !isReadOnly();
      // A conflict means the card's figures no longer match the server's, so they are read again.
      if (outcome.kind === "conflict" && isCurrent) return reads.loadDir(true);
      if (outcome.kind !== "accepted") return;
      // The payout was accepted, but success is not claimed on a screen that now shows something
      // else.
      if (!isCurrent)
        return host.toast("Выплата отправлена — контекст изменился, проверьте результат после обновления", "warn");
      host.toast(isReturn ? "Возврат записан" : paidText(outcome.reply, currency), "success");
      return reads.loadDir(true);
    });
  }

  return { assignDirbCityLeader, markDirbLeaderSalary, managesUsers, isBusy: (city: string) => busyCities.has(city) };
}
