// The one catalogue's editing. Every change stands on the version that its author had read.
import type {
  AcademyAdminReply,
  AcademyCatalogue,
  AcademyImportReply,
  CatalogueVersion,
} from "../../contracts/academy";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { asText, isCount } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readRecords, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { digestOf } from "../ground/offline/receipts";
import { newId, removeWhere } from "../ground/records";
import { isManagement, noCity, type Right } from "../ground/rights";
import { read, write } from "../ground/route";
import { calendarDateOf, type World } from "../ground/world";
import { cardOf } from "../team/cards";
import { academyOf } from "./academy";
import { mergeCourse } from "./course";
import { settleAll } from "./progress";
import { type Academy, byOrder, type Lesson, type Module, type Question, type Test, testVersionOf } from "./records";
import { SHIFT_LEADER_COURSE } from "./seed/shift-leader";

type Item = Module | Lesson | Test | Question;

/** As long as a device can still keep the lesson. */
const LONGEST_BODY = 200_000;
const MOST_MEDIA = 40;
const MOST_OPTIONS = 20;
const MOST_ORDER = 100_000;

/**
 * Three conditions at once: management, the right to manage users set to exactly true, and no
 * read-only mark. Reading the catalogue for editing asks for the same as changing it, because both
 * spread `editing`.
 */
const editsAcademy: Right = (account) =>
  isManagement(account) && account.rights.can_manage_users === true && !account.rights.read_only_admin;

/** Right answers are left out, here and in every hash: an editor types them anew. */
function contentOf(academy: Academy) {
  // The same shape goes to the editor and into the content hash, so a field added here also takes
  // part in telling one version from another. Lists are put in order first, and modules carry the
  // numbers of their lessons and tests.
  const { lessons, tests } = academy;
  const countIn = (list: readonly { moduleId: string }[], id: string) =>
    list.filter(({ moduleId }) => moduleId === id).length;
  return {
    modules: byOrder(academy.modules).map(({ badgeCode, roleCode, ...module }) => ({
      ...module,
      badge_code: badgeCode,
      role_code: roleCode,
      lessons: countIn(lessons, module.id),
      tests: countIn(tests, module.id),
    })),
    lessons: byOrder(lessons),
    tests: byOrder(tests),
    questions: byOrder(academy.questions).map(({ correct, ...question }) => question),
  };
}

/**
 * Two digests make a version: one of the visible content, one of the pairs of test id and test
 * version. Adding a lesson changes the first; a new right answer leaves the first alone but raises
 * the version of its test, and so changes the second.
 */
function versionOf(world: World): CatalogueVersion {
  const academy = academyOf(world);
  // An edit of nothing but the right answers shows only in the second.
  const versions = byOrder(academy.tests).map(({ id }) => [id, testVersionOf(academy, id)]);
  return { contentHash: digestOf(contentOf(academy)), dependentStateHash: digestOf(versions) };
}

/**
 * The import merges into this same catalogue, so it stands on the same version as the single
 * edits, and the version is worked out once for both.
 */
function catalogueOf(call: Call): AcademyCatalogue {
  const current = versionOf(call.world);
  return {
    ok: true,
    ...contentOf(academyOf(call.world)),
    offlineOperations: leaseOf(call, "global"),
    offlineCurrent: current,
    offlineImport: { available: true, current },
  };
}

/**
 * The whole catalogue has one key and one baseline. Saving a lesson therefore outdates the version
 * that somebody else read before editing a test.
 */
const content: Entity<{ city: null }> = {
  entityKey: () => "academy-admin:content",
  baseline: (_found, { world }) => versionOf(world),
  conflictCode: "ACADEMY_CONFLICT",
  city: () => "global",
};

const editing = {
  who: editsAcademy,
  refusal: "Академию правит только главный администратор",
  find: noCity,
  /** For a command that comes past the outbox. */
  guard({ world, body }: RequestCall): void {
    // A command that names no version is compared as null, which never equals the pair of hashes,
    // so it ends in the conflict instead of overwriting.
    if (isCanonicallyEqual(body.expectedCurrent ?? null, versionOf(world))) return;
    throw conflict("Каталог изменился. Загрузи его заново", { code: content.conflictCode });
  },
};

const trail = auditTrail<Item>({
  entity: "academy",
  right: editsAcademy,
  unlogged: ["correct"],
  // The log gets neither the id among its fields nor the right answers. A question has no title,
  // so its text is the label.
  describe(item) {
    const { id, correct, ...fields }: Body & Item = { ...item };
    const recordLabel = "title" in item ? item.title : item.text;
    return { id, city: null, fields, target: { route: "settings", recordLabel } };
  },
});

/**
 * Trimmed before the check, so a value of nothing but spaces counts as empty.
 */
function readNeeded(value: unknown, label: string, maxLength?: number): string {
  const text = readText(value, label, maxLength).trim();
  if (!text) throw new Refusal(422, `${label}: заполни поле`);
  return text;
}

/**
 * A missing or empty order becomes 0.
 */
function readOrder({ ord }: Body): number {
  return readWhole(ord || 0, "Порядок", 0, MOST_ORDER);
}

/**
 * Missing, empty and 0 all mean that no step is set; anything else has to be a whole number from 1
 * to 5.
 */
function readStep({ rank }: Body): number | null {
  return rank ? readWhole(rank, "Ступень", 1, 5) : null;
}

/** Certificates and imports go by it. An edit that leaves it empty keeps it. */
function readCode({ code }: Body, known: { code: string; id: string } | undefined, others: readonly Item[]): string {
  // A new item without a code ends up with an empty string here, which the pattern below refuses
  // since it asks for at least one character. For a known item the former code fills the gap.
  const wanted = readText(code, "Код", 60).trim() || known?.code || "";
  if (!/^[\w.-]+$/.test(wanted)) throw new Refusal(422, "Код: латинские буквы, цифры, точка, дефис и подчёркивание");
  // The item's own id is left out of the comparison, or saving it under an unchanged code would be
  // refused as a duplicate.
  if (others.some((one) => "code" in one && one.code === wanted && one.id !== known?.id)) {
    throw new Refusal(422, `Код «${wanted}» уже занят`);
  }
  return wanted;
}

function demandIn<One extends Item>(items: readonly One[], id: unknown, missing: string): One {
  const item = items.find((known) => known.id === asText(id));
  if (!item) throw new Refusal(422, missing);
  return item;
}

/**
 * Reads and checks without touching the catalogue. The test must still exist, since a question
 * hangs on it by `testId`.
 */
function readQuestion(academy: Academy, input: Body): Omit<Question, "id"> {
  const test = demandIn(academy.tests, input.testId, "Теста этого вопроса больше нет");
  const options = (Array.isArray(input.options) ? input.options : [])
    .map((option) => readText(option, "Вариант", 500).trim())
    .filter(Boolean);
  if (options.length < 2 || options.length > MOST_OPTIONS) {
    throw new Refusal(422, `Вариантов ответа должно быть от 2 до ${MOST_OPTIONS}`);
  }
  // Duplicates go first, so [1, 1] is one right answer and does not make the question "multi".
  // Sorting gives [2, 0] and [0, 2] the same form, and so a mere change of order does not look
  // like an edit.
  const correct = [...new Set(Array.isArray(input.correct) ? input.correct : [])].filter(isCount).sort((a, b) => a - b);
  if (!correct.length) throw new Refusal(422, "Укажи номера верных ответов");
  // Indexes count from 0: with three options, 2 is the last that passes and 3 is refused.
  if (correct.some((index) => index >= options.length)) throw new Refusal(422, "Верного ответа нет среди вариантов");
  return {
    testId: test.id,
    text: readNeeded(input.text, "Вопрос", 2000),
    options,
    correct,
    // The form has no field for it.
    qtype: correct.length > 1 || input.qtype === "multi" ? "multi" : "single",
    explanation: readText(input.explanation, "Пояснение", 4000),
    ord: readOrder(input),
  };
}

/** A test on a device is out of date after any edit of it or of one of its questions. */
function outdate({ testVersions }: Academy, testId: string | undefined): void {
  // Modules and lessons name no test, and for them this does nothing.
  if (testId) testVersions.set(testId, testVersionOf({ testVersions }, testId) + 1);
}

/**
 * What contentWrite has to know about a kind of content. The optional members are called with
 * `?.`, so a kind without them skips that step.
 */
interface ContentKind<Content extends Item> {
  itemsOf(academy: Academy): Content[];
  readFields(academy: Academy, input: Body, known: Content | undefined): Omit<Content, "id">;
  /** The test that an edit changes. */
  testOf?(item: Content): string;
  /** What goes with a deleted one. */
  dropParts?(academy: Academy, item: Content): void;
}

const modules: ContentKind<Module> = {
  itemsOf: (academy) => academy.modules,
  readFields: (academy, input, known) => ({
    code: readCode(input, known, academy.modules),
    title: readNeeded(input.title, "Название"),
    kind: readText(input.kind, "Тип", 60).trim() || "common",
    rank: readStep(input),
    ord: readOrder(input),
    badgeCode: readText(input.badge_code, "Бейдж", 60) || null,
    roleCode: readText(input.role_code, "Роль", 60) || null,
  }),
  dropParts(academy, { id }) {
    // Questions know their test and not their module. They have to go while the module's tests can
    // still be listed; once those are removed, nothing would lead from the module to its
    // questions.
    const own = academy.tests.filter(({ moduleId }) => moduleId === id);
    for (const test of own) tests.dropParts?.(academy, test);
    removeWhere(academy.tests, ({ moduleId }) => moduleId === id);
    removeWhere(academy.lessons, ({ moduleId }) => moduleId === id);
  },
};

/**
 * There is no `testOf` here, so editing a lesson leaves the answers to its module's tests valid.
 */
const lessons: ContentKind<Lesson> = {
  itemsOf: (academy) => academy.lessons,
  readFields: (academy, input) => ({
    moduleId: demandIn(academy.modules, input.moduleId, "Модуля этого урока больше нет").id,
    title: readNeeded(input.title, "Название"),
    body: readText(input.body, "Текст урока", LONGEST_BODY),
    // As they were typed. What is no medium is simply not shown.
    media: readRecords(input.media, "Медиа", MOST_MEDIA).map((item) => ({ ...item, type: asText(item.type) })),
    ord: readOrder(input),
  }),
};

const tests: ContentKind<Test> = {
  itemsOf: (academy) => academy.tests,
  // A missing pass mark becomes 80, while a 0 is kept by `??` and refused by the lower limit of 1.
  // The award may be 0, so there an empty field simply means none.
  readFields: (academy, input, known) => ({
    moduleId: demandIn(academy.modules, input.moduleId, "Модуля этого теста больше нет").id,
    code: readCode(input, known, academy.tests),
    title: readNeeded(input.title, "Название"),
    rank: readStep(input),
    pointsAward: readWhole(input.pointsAward || 0, "Награда XP", 0, 1000),
    passPercent: readWhole(input.passPercent ?? 80, "Проходной %", 1, 100),
    ord: readOrder(input),
  }),
  testOf: ({ id }) => id,
  dropParts: (academy, { id }) => removeWhere(academy.questions, ({ testId }) => testId === id),
};

const questions: ContentKind<Question> = {
  itemsOf: (academy) => academy.questions,
  readFields: readQuestion,
  testOf: ({ testId }) => testId,
};

/** What somebody lacked for a certificate or a step may be gone with the edit. */
function settle(world: World): void {
  // Awards are dated by the day in the learner's city. Somebody without a card gets the first
  // city's day, and a world without cities gives an empty date.
  const [home] = world.cities;
  settleAll(academyOf(world), (employeeId) => {
    const city = cardOf(world, employeeId)?.city ?? home;
    return city ? calendarDateOf(city) : "";
  });
}

function contentWrite<Content extends Item>(
  kind: string,
  { itemsOf, readFields, testOf, dropParts }: ContentKind<Content>,
) {
  // One command creates, changes and deletes. An empty id means a new item; an id that is no
  // longer known is refused, so an edit of something just deleted does not bring it back.
  function save(call: RequestCall): string {
    const { world, input } = call;
    const academy = academyOf(world);
    const items = itemsOf(academy);
    const known = asText(input.id) ? demandIn(items, input.id, "Этой записи больше нет") : undefined;

    if (input.delete === true) {
      if (!known) throw new Refusal(422, "Не указано, что удалить");
      // The parts go before the item itself, and the log entry is written after both are gone.
      outdate(academy, testOf?.(known));
      dropParts?.(academy, known);
      removeWhere(items, (item) => item === known);
      trail.removed(call, known, { action: "academy.delete" });
      return known.id;
    }
    // All reading and refusing happens here, before the first change, so a bad field leaves
    // catalogue, versions and log as they were.
    const fields = readFields(academy, input, known);
    if (!known) {
      const item = { ...fields, id: newId(world) } as Content;
      items.push(item);
      outdate(academy, testOf?.(item));
      trail.created(call, item, { action: "academy.create" });
      return item.id;
    }
    // A question may move from one test to another.
    const touched = new Set([known, { ...known, ...fields }].map((item) => testOf?.(item)));
    // The item is changed in place, so its former state has to be copied now. The comparison below
    // needs it to notice a change that the trail, which leaves out `correct`, does not report.
    const former = { ...known };
    const action = "academy.update";
    const isLogged = trail.changed(call, known, { action }, () => Object.assign(known, fields));
    // Right answers are in no log, but that they were changed is.
    if (!isLogged && !isCanonicallyEqual(former, { ...known })) {
      trail.noted(call, known, { action, detail: { note: "верные ответы" } });
    }
    // Moving a question from one test to another raises both versions; if it stays, the set holds
    // its test once and the version rises by one.
    for (const testId of touched) outdate(academy, testId);
    return known.id;
  }

  return write(`POST /api/academy/admin/${kind}`, {
    ...editing,
    offline: { ...content, name: `academy.admin.${kind}` },
    // Settling follows the save, because it must see the new catalogue: deleting the one lesson
    // that somebody had not read may complete the module for them.
    apply(call): AcademyAdminReply {
      const id = save(call);
      settle(call.world);
      return { ok: true, id };
    },
  });
}

export const editorRoutes = [
  read("GET /api/academy/admin/content", { ...editing, reply: catalogueOf }),
  contentWrite("module", modules),
  contentWrite("lesson", lessons),
  contentWrite("test", tests),
  contentWrite("question", questions),
  write("POST /api/academy/admin/import", {
    ...editing,
    offline: { ...content, name: "academy.admin.import" },
    apply(call): AcademyImportReply {
      const academy = academyOf(call.world);
      const counts = mergeCourse(academy, SHIFT_LEADER_COURSE, call.world);
      const codes = SHIFT_LEADER_COURSE.map(({ code }) => code);
      // The trail gets one entry for each module with a code from the course, and each entry
      // carries the counts of the whole course.
      for (const module of academy.modules.filter(({ code }) => codes.includes(code))) {
        trail.noted(call, module, { action: "academy.import", detail: counts });
      }
      settle(call.world);
      return { ok: true, ...counts };
    },
  }),
];
