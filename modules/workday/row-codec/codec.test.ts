import { describe, expect, test } from "vitest";
import type { ShiftContent, WorkdayRow } from "../../../contracts/workday";
import { blankRow, rowIsEmpty } from "../../../lib/domain/workday-row";
import { serializeDraftRow } from "../drafts/draft-store";
import { rowFingerprint, serverHolds } from "./compare";
import { rowToShiftPayload } from "./payload";
import { contentOf, rowFromDraft, rowFromShift } from "./read-row";

const blank = () => blankRow("key", "north|2026-07-16");
const point = (starts_at: string) => ({ location_name: " Парк ", starts_at });
const referral = {
  referral_enabled: true,
  referrer_employee_id: " 7 ",
  referrer_name: "Олег",
  referral_bonus_minor: 900,
};

describe("a shift from the server", () => {
  test.each<[object, Partial<WorkdayRow>]>([
    [{}, { id: "key", savedId: null, status: "П", category: "", plan: "5000", _revision: "" }],
    [
      { id: 4, client_key: "k", revision: 0, revenue: 0, plan: 0 },
      { id: "k", savedId: 4, _revision: 0, revenue: "", _serverRevenue: 0, plan: "0" },
    ],
    [{ level_code: "constructor" }, { status: "П" }],
    [
      { ...referral, level_code: "N" },
      { status: "Н", referral_enabled: false, referrer_name: "", referral_bonus_minor: 0 },
    ],
    [
      { ...referral, referral_bonus_minor: -5 },
      { referrer_employee_id: "7", referral_bonus_minor: 0 },
    ],
    [
      { duel_stake_minor: "x", duel_stake_percent: "15" },
      { duel_stake_minor: 50_000, duel_stake_percent: "15" },
    ],
    [{ route_points: [point("1"), point("2"), point("3")] }, { routePoints: [point("1"), point("2")] }],
  ])("%j", (shift, row) => expect(rowFromShift(shift, blank())).toMatchObject(row));

  test("is empty without a category, which a new row never is", () => {
    expect([rowIsEmpty(rowFromShift({}, blank())), rowIsEmpty(blank())]).toEqual([true, false]);
  });
});

describe("every field that a person enters", () => {
  const before = { ...blank(), status: "Ш" };
  const entered: ShiftContent = {
    employee: "Анна",
    employee_id: "3",
    camera: "A65",
    category: "станция",
    location: "Причал",
    trainee: "Олег",
    trainee_employee_id: "4",
    referral_enabled: true,
    referrer_employee_id: "7",
    referrer_name: "Ия",
    startedAt: "10:00",
    status: "П",
    phone: "+7",
    telegram: "@anna",
    endedAt: "18:00",
    revenue: "5000",
    bonus: "100",
    plan: "9000",
    routePoints: [{ location_name: "Парк", starts_at: "12:00" }],
  };
  const claims = { revenue: true, bonus: true };
  const changes = Object.entries(entered).map(([field, value]) => ({ field, row: { ...before, [field]: value } }));
  const passedOver = (isSame: (row: ShiftContent) => boolean) =>
    changes.filter(({ row }) => isSame(row)).map(({ field }) => field);

  test("is a change", () => {
    expect(passedOver((row) => rowFingerprint(row) === rowFingerprint(before))).toEqual([]);
    // Only together are these a referral.
    const referrer = ["referral_enabled", "referrer_employee_id", "referrer_name"];
    expect(passedOver((row) => serverHolds(before, row, claims))).toEqual(referrer);
  });

  test("reaches the server, and comes back from there and from the device", () => {
    const row = { ...before, ...entered };
    const stored = { ...rowToShiftPayload(row), referrer_name: entered.referrer_name };
    expect(contentOf(rowFromShift(stored, before))).toEqual(entered);
    expect(contentOf(rowFromDraft(serializeDraftRow(row), before))).toEqual(entered);
  });
});

describe("a row of a draft", () => {
  test("comes back with every mark that its save depends on", () => {
    const row: WorkdayRow = {
      ...rowFromShift({ id: 4, revision: 9, revenue: 5000, route_points: [point("12:00")] }, blank()),
      revenue: "7 000",
      _unsynced: true,
      _pendingSave: true,
      _legacyRecovery: false,
      _conflictRevision: 0,
      _saveError: "Нет сети",
      _retryableSaveError: true,
      _dirtyMoney: { revenue: true, bonus: false },
      _unansweredSaves: [{ content: contentOf(blank()), claims: { revenue: true, bonus: false } }],
    };
    const stored = JSON.parse(JSON.stringify(serializeDraftRow({ ...row, _identityEditPending: "Ан" })));
    expect(rowFromDraft(stored, blank())).toMatchObject(row);
    expect(stored).not.toHaveProperty("_identityEditPending");
  });

  test("of an older version never clears the trainee's link, however often it is stored again", () => {
    const old = rowFromDraft({ level: "СП", revenue: 300 }, blank());
    const again = rowFromDraft(serializeDraftRow(old), blank());
    expect(again).toMatchObject({ status: "СП", revenue: "300" });
    expect(rowToShiftPayload(again)).not.toHaveProperty("trainee_employee_id");
  });
});

describe("the body of a save", () => {
  const saved = { savedId: "4", _revision: 9, revenue: "5 000", bonus: "100" };

  test.each<[string, Partial<WorkdayRow>, object]>([
    ["a new row sends both amounts", {}, { revenue: 0, bonus: 0, id: undefined, route_points: [] }],
    ["and may only create its shift", {}, { expected_revision: 0 }],
    ["a saved row leaves untouched amounts out", saved, { revenue: undefined, bonus: undefined, expected_revision: 9 }],
    ["and sends an edited one", { ...saved, _dirtyMoney: { revenue: true } }, { revenue: 5000, bonus: undefined }],
    ["an unknown revision is not guessed", { ...saved, _revision: "" }, { id: "4", expected_revision: undefined }],
    ["a level without a code", { status: "X" }, { level_code: null }],
    ["a chosen referrer", referral, { referral_enabled: true, referrer_employee_id: "7" }],
    [
      "no referral above the first day",
      { ...referral, status: "Ш" },
      { referral_enabled: false, referrer_employee_id: null },
    ],
    [
      "a referrer still to be chosen",
      { referral_enabled: true, _referralSelectionPending: true },
      { referral_enabled: undefined, referrer_employee_id: undefined },
    ],
    ["a route", { routePoints: [point("09:30")] }, { route_points: [{ location_name: "Парк", starts_at: "09:30" }] }],
  ])("%s", (_name, row, expected) => {
    const payload = rowToShiftPayload({ ...blank(), ...row });
    expect(Object.fromEntries(Object.keys(expected).map((key) => [key, Reflect.get(payload, key)]))).toEqual(expected);
  });

  test.each<[Partial<WorkdayRow>, string]>([
    [{ routePoints: [point("9:30")] }, "Заполните новую точку"],
    [{ revenue: "пять тысяч" }, "Сбор указан не числом"],
    [{ bonus: "1,000" }, "Бонус указан не числом"],
  ])("is refused for %j", (row, message) => expect(() => rowToShiftPayload({ ...blank(), ...row })).toThrow(message));
});
