/*
 * Gives the Russian label for each status of duels and practices; the Record types make the
 * compiler demand one for every status.
 */
import type { DuelStatus, PracticeStatus } from "../../contracts/arena";

export const DUEL_STATUS_LABELS: Readonly<Record<DuelStatus, string>> = {
  active: "Идёт сейчас",
  pending: "Ждёт подтверждения",
  settled: "Зафиксирована",
  cancelled: "Отменена",
};

export const PRACTICE_STATUS_LABELS: Readonly<Record<PracticeStatus, string>> = {
  pending: "Входящий вызов",
  active: "Идёт",
  finished: "Итог",
  declined: "Отказ",
  cancelled: "Отменён",
  expired: "Истёк",
};
