import type { ShiftContent, WorkdayRow } from "../../../contracts/workday";
import { formatBusinessDate } from "../../../lib/domain/dates";
import { parseMoney } from "../../../lib/domain/money";
import { formatPhone } from "../../../lib/domain/phone";
import { hasConflict } from "../../../lib/domain/workday-row";
import { WERE_IN_TYPED } from "../../../lib/screen/shift-question";
import type { WorkdayContext } from "../context";
import { render, showSaveState } from "../controller/painting";
import { keepOwnVersion, takeServerVersion } from "../merge/reconcile";
import { compareChanges, shownVersion } from "../merge/shown-version";
import { moneyClaims, rowFingerprint, serverHolds } from "../row-codec/compare";
import { hasYetToAgree, takingsInQuestion } from "../typed-takings";
import { typedMoney } from "../writes";

/** Both versions name these anyway, or their names stand for them. */
type ShownField = "revenue" | "startedAt" | "endedAt" | `${string}employee_id` | "referral_enabled";

/** Shown only where the two versions differ. Without them a conflict over a camera would show two equal sides. */
const OTHER_FIELDS: Readonly<Record<Exclude<keyof ShiftContent, ShownField>, (row: WorkdayRow) => string>> = {
  employee: (row) => `Фотограф: ${row.employee || "—"}`,
  location: (row) => `Точка: ${row.location || "—"}`,
  routePoints: (row) =>
    `Маршрут: ${row.routePoints.map((point) => `${point.starts_at} ${point.location_name}`).join(", ") || "—"}`,
  camera: (row) => `Камера: ${row.camera || "—"}`,
  category: (row) => `Оборудование: ${row.category || "—"}`,
  status: (row) => `Уровень: ${row.status}`,
  trainee: (row) => `Стажировщик: ${row.trainee || "—"}`,
  referrer_name: (row) => `Кто привёл: ${row.referrer_name || "—"}`,
  phone: (row) => `Телефон: ${formatPhone(row.phone) || "—"}`,
  telegram: (row) => `Telegram: ${row.telegram || "—"}`,
  bonus: (row) => `Бонус: ${parseMoney(row.bonus)}`,
  plan: (row) => `План: ${parseMoney(row.plan)}`,
};

/** A person chooses between their own version of a shift and a colleague's. Their own is never simply dropped. */
export function createConflictResolution(context: WorkdayContext) {
  const { host, state, parts } = context;
  let resolution: Promise<boolean> | undefined;

  const conflictedRows = () => state.rows.filter((row) => row._unsynced && hasConflict(row));
  const isBusy = (row: WorkdayRow) => row._identityEditPending !== undefined || parts.rowCommands.hasPending(row.id);

  function keepCopy(row: WorkdayRow): void {
    if (parts.drafts.keepRecoveryCopy(row)) return;
    throw new Error("Память устройства заполнена: копию твоей версии негде сохранить. Освободи место и повтори");
  }

  /** No answer leaves the row as it is. */
  async function ask(row: WorkdayRow, server: WorkdayRow): Promise<"server" | "own" | undefined> {
    const own = { ...row, ...compareChanges(row, server)?.news };
    const differing = Object.values(OTHER_FIELDS).filter((describe) => describe(own) !== describe(server));
    const version = (label: string, shift: WorkdayRow) => ({
      label,
      value: typedMoney(host, shift.revenue),
      details: [`${shift.startedAt || "—"} – ${shift.endedAt || "—"}`, ...differing.map((describe) => describe(shift))],
    });
    const subject = `${row.employee || "Выход"} · ${formatBusinessDate(state.date)}`;
    let keepsOwn = false;
    const takesServers = await host.confirm(
      `Загрузить сохранённую серверную версию этого выхода?\n${subject}\nЛокальный черновик будет сохранён отдельной копией на этом устройстве. Другие выходы не изменятся.`,
      {
        okLabel: "Загрузить с сервера",
        cancelLabel: "Оставить мою",
        versions: [version("На сервере", server), version("На устройстве", own)],
        declined: () => {
          keepsOwn = true;
        },
      },
    );
    if (takesServers) return "server";
    return keepsOwn ? "own" : undefined;
  }

  async function resolveRow(row: WorkdayRow, isCurrent: () => boolean): Promise<boolean> {
    const shown = row._serverConflict;
    if (!shown) {
      throw new Error("Выход не найден на сервере. Черновик сохранён; автоматическое создание выхода заблокировано.");
    }
    const asked = rowFingerprint(row);
    const answer = await ask(row, shown);
    // The question can outlive a newer edit, and newer reads.
    if (!isCurrent() || !state.rows.includes(row)) return false;
    if (!hasConflict(row)) return true;
    if (!answer || isBusy(row) || rowFingerprint(row) !== asked) return false;
    if (answer === "own") sendOwn(row, shown);
    else loadServers(row, row._serverConflict ?? shown);
    return true;
  }

  /** On the version that the person has seen: should there be a newer one, they are asked again. */
  function sendOwn(row: WorkdayRow, seen: WorkdayRow, whyLower = ""): void {
    keepOwnVersion(row, seen);
    if (whyLower) parts.rowCommands.explainLowering(row, parseMoney(row.revenue), whyLower);
    parts.rowCommands.scheduleRowSave(row);
    parts.editor.markDirty();
    render(context);
  }

  function loadServers(row: WorkdayRow, server: WorkdayRow): void {
    keepCopy(row);
    parts.rowCommands.cancelScheduledSave(row.id);
    takeServerVersion(row, server);
    parts.drafts.persistDraft();
    render(context, { persistDraft: false });
    showSaveState(context, "loaded");
  }

  /** The card shows both sums of a row in conflict over its takings alone, so one press is enough. */
  function chooseTakings(rowId: string, choice: string, shownRevision: string): void {
    const row = conflictedRows().find(({ id }) => id === rowId);
    const server = row?._serverConflict;
    if (!row || !server) return;
    context.demandWriteRight();
    if (String(server._revision) !== shownRevision) {
      render(context, { persistDraft: false });
      return;
    }
    if (choice === "server") {
      keepCopy(row);
      row.revenue = server.revenue;
      delete row._dirtyMoney?.revenue;
    }
    const checks = takingsInQuestion(row)?.checks;
    // The checks that have come meanwhile were not in what was typed.
    if (choice === "both") row.revenue = String(parseMoney(row.revenue) + (checks?.amount ?? 0));
    const isLowerOnlyByChecks =
      checks !== undefined && parseMoney(row.revenue) >= parseMoney(shownVersion(row)?.revenue);
    if (serverHolds(server, row, moneyClaims(row)) && !hasYetToAgree(row, server)) loadServers(row, server);
    else sendOwn(row, server, isLowerOnlyByChecks ? WERE_IN_TYPED : "");
  }

  async function resolveFresh(): Promise<boolean> {
    const isStillTheirs = context.captureWriteOwner();
    const isCurrent = () => state.route === "today" && isStillTheirs();
    if (!isCurrent() || conflictedRows().some(isBusy)) return false;
    context.demandWriteRight();
    conflictedRows().forEach(keepCopy);
    const isCompared = await parts.merge.compareWithServer();
    if (!isCurrent()) return false;
    if (!isCompared) throw new Error("Не удалось получить серверную версию выхода. Проверь соединение и повтори");
    // A shift that is gone has no versions to choose from, and must not stand before the others.
    const isGone = (row: WorkdayRow) => Number(!row._serverConflict);
    for (const row of conflictedRows().sort((one, other) => isGone(one) - isGone(other))) {
      if (hasConflict(row) && !(await resolveRow(row, isCurrent))) return false;
    }
    void parts.merge.mergeServerShifts();
    return conflictedRows().length === 0;
  }

  function resolveConflicts(): Promise<boolean> {
    resolution ??= resolveFresh().finally(() => {
      resolution = undefined;
    });
    return resolution;
  }

  return { resolveConflicts, chooseTakings };
}
