/*
 * Runs a table of connection standings through both wording functions and compares the chip's
 * label and the longer details line side by side. A row lists only how it differs from a quiet
 * online state, so the expected pair shows which fact wins when several hold at once.
 */
import { expect, test } from "vitest";
import { chipFace, connectionDetails, type Standing } from "./wording";

const QUIET: Standing = { isOnline: true, isPaused: false, count: 0, failed: 0, repeatable: 0, storageFailure: null };
const KEPT = "Записи сохранены · войди в тот же аккаунт для отправки";

test.each<[Partial<Standing>, string | undefined, string]>([
  [{}, undefined, "Онлайн"],
  [{ isPaused: true }, undefined, "Онлайн"],
  [{ isOnline: false }, "Офлайн", "Офлайн"],
  [{ storageFailure: "Память", isPaused: true, count: 2 }, "Память", `Онлайн · Память · ${KEPT} · В очереди: 2`],
  [{ isOnline: false, isPaused: true, count: 2, failed: 1 }, KEPT, `Офлайн · ${KEPT} · В очереди: 2`],
  [
    { activity: "syncing", count: 4, failed: 1 },
    "Синхронизация · 4 в очереди",
    "Онлайн · Ошибок отправки: 1 · В очереди: 4",
  ],
  [
    { isOnline: false, count: 3, failed: 3, repeatable: 1 },
    "Не отправлено: 3 · нажми для повтора",
    "Офлайн · Ошибок отправки: 3 · В очереди: 3",
  ],
  [{ count: 3, failed: 1, repeatable: 1 }, "Ошибок: 1 из 3 · повторить", "Онлайн · Ошибок отправки: 1 · В очереди: 3"],
  [{ count: 3, failed: 1 }, "Ошибок: 1 из 3 · открыть", "Онлайн · Ошибок отправки: 1 · В очереди: 3"],
  [{ count: 2, failed: 2 }, "Не отправлено: 2 · нажми, чтобы открыть", "Онлайн · Ошибок отправки: 2 · В очереди: 2"],
  [{ activity: "synced", count: 1 }, "В очереди: 1", "Онлайн · В очереди: 1"],
])("%j, with the cloud out of view", (changes, label, details) => {
  const standing = { ...QUIET, ...changes };
  // The callback reports the cloud as out of view, which is why the bare offline row expects a
  // label. An undefined label stands for no chip at all, as in the paused row with nothing queued.
  expect([chipFace(standing, () => false)?.label, connectionDetails(standing)]).toEqual([label, details]);
});
