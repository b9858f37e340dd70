import { expect, test } from "vitest";
import type { Reply } from "../../../contracts/reply";
import type { WorkdayRow } from "../../../contracts/workday";
import { blankRow } from "../../../lib/domain/workday-row";
import { referralFingerprint } from "../row-codec/compare";
import { contentOf } from "../row-codec/read-row";
import { applyAcknowledgement, judgeSaveReply, type SaveVerdict } from "./save-reply";

const conflict = { ok: false, code: "WORK_SHIFT_REVISION_CONFLICT" };

test.each<[number, Reply, SaveVerdict["kind"]]>([
  [200, { ok: true, shift: { id: 4, client_key: "key" } }, "accepted"],
  [200, { ok: true, shift: { id: "4" } }, "accepted"],
  [202, { ok: true, queued: true, clientKey: "op:1" }, "queued"],
  [200, { ok: true, shift: { id: "5" } }, "unanswered"],
  [200, { ok: true, shift: { id: "4", client_key: "other" } }, "unanswered"],
  [200, { ok: true }, "unanswered"],
  [200, { ok: false, receiptUnknown: true }, "unanswered"],
  [429, { ok: false }, "unanswered"],
  [500, { ok: false, error: "Выход не найден" }, "unanswered"],
  [200, { ok: false, error: "Выход не найден" }, "refused"],
  [409, { ...conflict, revision: 0 }, "conflict"],
  [409, conflict, "refused"],
  [404, { ok: false, error: "Выход не найден" }, "gone"],
  [404, { ok: false, error: "СМЕНА №4 НЕ НАЙДЕНА" }, "gone"],
  [422, { ok: false, error: "Сотрудник не найден" }, "refused"],
  [422, { ok: false, error: "Выход отклонён: сотрудник не найден" }, "refused"],
])("%d %j is %s", (status, reply, kind) => {
  expect(judgeSaveReply({ id: "key", savedId: "4" }, status, reply).kind).toBe(kind);
});

test.each<[string, Partial<WorkdayRow>, object, Partial<WorkdayRow>]>([
  [
    "the server's spelling and level",
    {},
    { employee_name: "Анна В.", level_code: "SH" },
    { employee: "Анна В.", status: "Ш", _pendingSave: false },
  ],
  [
    "not over a newer name",
    { employee: "Вера" },
    { employee_name: "Анна В.", level_code: "SH" },
    { employee: "Вера", status: "П", _unsynced: true },
  ],
  ["not over a newer level", { status: "Н" }, { level_code: "SH" }, { status: "Н", _unsynced: true }],
  ["a check that arrived meanwhile", {}, { revenue: 5600 }, { revenue: "5600", _revision: 2, _serverRevenue: 5600 }],
  [
    "newer takings stay and build on it",
    { revenue: "6000", _dirtyMoney: { revenue: true } },
    {},
    { revenue: "6000", _revision: 2 },
  ],
  [
    "newer takings do not pass over a check that nobody has seen",
    { revenue: "6000", _dirtyMoney: { revenue: true } },
    { revenue: 5600 },
    { revenue: "6000", _revision: 1, _unsynced: true },
  ],
])("an acknowledgement: %s", (_name, typedMeanwhile, shift, expected) => {
  const row: WorkdayRow = {
    ...blankRow("key", ""),
    savedId: "4",
    _revision: 1,
    employee: "Анна",
    revenue: "5000",
    _unsynced: true,
  };
  const sent = { content: contentOf(row), carried: {}, referral: referralFingerprint(row), levelChosenSince: false };
  applyAcknowledgement(Object.assign(row, typedMeanwhile), { id: "4", revision: 2, revenue: 5000, ...shift }, sent);
  expect(row).toMatchObject(expected);
});
