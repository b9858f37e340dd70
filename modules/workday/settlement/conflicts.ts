import type { WorkdayRow } from "../../../contracts/workday";
import { formatBusinessDate } from "../../../lib/domain/dates";
import { parseMoney } from "../../../lib/domain/money";
import { hasConflict } from "../../../lib/domain/workday-row";
import type { WorkdayContext } from "../context";
import { takeServerVersion } from "../merge/reconcile";
import { rowFingerprint } from "../row-codec/compare";
import { typedMoney } from "../writes";

/** Shown only where the two versions differ. Without them a conflict over a camera would show two equal sides. */
const OTHER_FIELDS: readonly ((row: WorkdayRow) => string)[] = [
  (row) => `Фотограф: ${row.employee || "—"}`,
  (row) => `Точка: ${row.location || "—"}`,
  (row) => `Маршрут: ${row.routePoints.map((point) => `${point.starts_at} ${point.location_name}`).join(", ") || "—"}`,
  (row) => `Камера: ${row.camera || "—"}`,
  (row) => `Категория: ${row.category || "—"}`,
  (row) => `Уровень: ${row.status}`,
  (row) => `Стажировщик: ${row.trainee || "—"}`,
  (row) => `Кто привёл: ${row.referrer_name || "—"}`,
  (row) => `Телефон: ${row.phone || "—"}`,
  (row) => `Telegram: ${row.telegram || "—"}`,
  (row) => `Бонус: ${parseMoney(row.bonus)}`,
  (row) => `План: ${parseMoney(row.plan)}`,
];

/** A person chooses between their own version of a shift and a colleague's. Their own is never simply dropped. */
export function createConflictResolution(context: WorkdayContext) {
  const { bridge, state, owners } = context;
  let resolution: Promise<boolean> | undefined;

  const conflictedRows = () => state.rows.filter((row) => row._unsynced && hasConflict(row));
  const isBusy = (row: WorkdayRow) => row._identityEditPending !== undefined || owners.rowCommands.hasPending(row.id);

  function keepCopy(row: WorkdayRow): void {
    if (owners.drafts.keepRecoveryCopy(row)) return;
    throw new Error("Память устройства заполнена: копию твоей версии негде сохранить. Освободи место и повтори");
  }

  function ask(row: WorkdayRow, server: WorkdayRow): Promise<boolean> {
    const differing = OTHER_FIELDS.filter((describe) => describe(row) !== describe(server));
    const version = (label: string, shift: WorkdayRow) => ({
      label,
      value: typedMoney(bridge, shift.revenue),
      details: [`${shift.startedAt || "—"} – ${shift.endedAt || "—"}`, ...differing.map((describe) => describe(shift))],
    });
    const subject = `${row.employee || "Выход"} · ${formatBusinessDate(state.date)}`;
    return bridge.askConfirm(
      `Загрузить сохранённую серверную версию этого выхода?\n${subject}\nЛокальный черновик будет сохранён отдельной копией на этом устройстве. Другие выходы не изменятся.`,
      {
        okLabel: "Загрузить с сервера",
        cancelLabel: "Оставить мою",
        versions: [version("На сервере", server), version("На устройстве", row)],
      },
    );
  }

  async function resolveRow(row: WorkdayRow, isCurrent: () => boolean): Promise<boolean> {
    const shown = row._serverConflict;
    if (!shown) {
      throw new Error("Выход не найден на сервере. Черновик сохранён; автоматическое создание выхода заблокировано.");
    }
    const asked = rowFingerprint(row);
    const isAccepted = await ask(row, shown);
    // The question can outlive a newer edit, and newer reads.
    if (!isCurrent() || !state.rows.includes(row)) return false;
    if (!hasConflict(row)) return true;
    if (!isAccepted || isBusy(row) || rowFingerprint(row) !== asked) return false;
    keepCopy(row);
    owners.rowCommands.cancelScheduledSave(row.id);
    takeServerVersion(row, row._serverConflict ?? shown);
    owners.drafts.persistDraft();
    context.render({ persistDraft: false });
    context.showSaveState("loaded");
    return true;
  }

  async function resolveFresh(): Promise<boolean> {
    const owner = context.captureWriteOwner();
    const isCurrent = () => state.route === "today" && owner();
    if (!isCurrent() || conflictedRows().some(isBusy)) return false;
    context.writeRuntime("saveRow");
    conflictedRows().forEach(keepCopy);
    const isCompared = await owners.merge.compareWithServer();
    if (!isCurrent()) return false;
    if (!isCompared) throw new Error("Не удалось получить серверную версию выхода. Проверь соединение и повтори");
    // A shift that is gone has no versions to choose from, and must not stand before the others.
    const isGone = (row: WorkdayRow) => Number(!row._serverConflict);
    for (const row of conflictedRows().sort((one, other) => isGone(one) - isGone(other))) {
      if (hasConflict(row) && !(await resolveRow(row, isCurrent))) return false;
    }
    void owners.merge.mergeServerShifts();
    return conflictedRows().length === 0;
  }

  return function resolveConflicts(): Promise<boolean> {
    resolution ??= resolveFresh().finally(() => {
      resolution = undefined;
    });
    return resolution;
  };
}
