import type { DuelStatus } from "../../contracts/arena";

export const DUEL_STATUS_LABELS: Readonly<Record<DuelStatus, string>> = {
  active: "Идёт сейчас",
  pending: "Ждёт подтверждения",
  settled: "Зафиксирована",
  cancelled: "Отменена",
};
