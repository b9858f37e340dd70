/**
 * The editor of the course: lists, forms, and the commands that change it. It runs in the settings and, without a
 * network, in a workspace of its own, each with a state of its own.
 *
 * Lists are repainted at any time; forms stand in slots beside them. Nobody is told to wait for a colleague: every change
 * stands on the whole catalogue's version, so a form goes on from each newer catalogue and shows what has changed.
 */
import type { AcademyCatalogue, CatalogueVersion } from "../../../contracts/academy";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import { warnOnFailure } from "../../../lib/async";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { tellDone } from "../../../lib/screen/ending";
import { type FollowedWrite, followWrites, isJustConfirmed } from "../../../lib/screen/follow";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { type Outcome, report } from "../../../lib/screen/outcome";
import { createRead, type Read } from "../../../lib/screen/read";
import { tellRefused } from "../../../lib/screen/refused-writes";
import { askBeforeUnload } from "../../../lib/screen/unload";
import type { AdminPane } from "../admin/pane";
import { createEveryone } from "../team/everyone";
import { CATALOGUE, parseCatalogue, rowOf, withEdit } from "./catalogue";
import { type ContentKind, isContentKind, parentOf } from "./forms";
import { moduleHtml, modulesHtml, proposalsHtml, questionsHtml, toolbarHtml } from "./markup";
import { createProposals, kindOf, titleOf } from "./proposals";
import { createSlot, PENDING, type Subject } from "./slot";
import "./editor.css";

type View = { name: "modules" | "team" } | { name: "module"; id: string; testId?: string };

const NOT_ALLOWED = "Редактор доступен только администратору своего аккаунта";
const IMPORT_QUESTION =
  "Сохранить запрос на импорт материалов Академии из бота? Сервер проверит исходную версию при подключении. Баллы и прогресс обучения сохраняются.";

const SAVED = {
  module: "Модуль сохранён",
  lesson: "Урок сохранён",
  test: "Тест сохранён",
  question: "Вопрос сохранён",
};
const DELETED = { module: "Модуль удалён", lesson: "Урок удалён", test: "Тест удалён", question: "Вопрос удалён" };

function deleteQuestion(kind: ContentKind, title: string): string {
  if (kind === "module") return `Удалить модуль «${title}» со всеми уроками и тестами?`;
  if (kind === "test") return `Удалить тест «${title}» со всеми вопросами?`;
  return kind === "lesson" ? `Удалить урок «${title}»?` : `Удалить вопрос? «${title}».`;
}

interface ContentEditor extends AdminPane {
  /** False when the person would rather keep what is typed. */
  leave(): Promise<boolean>;
}

export function createContentEditor(host: Host, box: HTMLElement, mayEdit: StillCurrent): ContentEditor {
  const place = (isHidden = false) => {
    const part = document.createElement("div");
    part.className = "stack";
    part.hidden = isHidden;
    return part;
  };
  const notice = place(true);
  const unsent = place(true);
  const moduleForm = place(true);
  const list = place();
  const moduleItemForm = place(true);
  const questions = place(true);
  const questionForm = place(true);
  const everyoneBox = place(true);
  box.append(notice, unsent, moduleForm, list, moduleItemForm, questions, questionForm, everyoneBox);

  const everyone = createEveryone(host, everyoneBox);
  const proposals = createProposals(host);
  const command = createCommand(host, { failure: "Не удалось сохранить предложение" });
  let view: View = { name: "modules" };
  let writes: readonly FollowedWrite[] = [];
  /** A confirmed change is in no catalogue that was asked for before it. */
  let confirmedAt = Number.NEGATIVE_INFINITY;

  const catalogue: Read<AcademyCatalogue> = createRead(host, {
    url: () => (mayEdit() ? CATALOGUE : undefined),
    parse: parseCatalogue,
    paint: draw,
    notice: () => notice,
    failure: "Не удалось загрузить каталог",
    skeletonLines: 3,
  });

  function send(
    kind: ContentKind | "import",
    body: object,
    current: CatalogueVersion | undefined,
    title: string,
  ): Promise<Outcome> {
    if (!mayEdit() || !current || confirmedAt > (catalogue.leftAt ?? 0)) {
      throw new Error("Откройте каталог с интернетом для подтверждения исходной версии");
    }
    if (!globalThis.TarkelOfflineOperations) throw new Error("Офлайн-очередь ещё загружается. Форма сохранена");
    return command.send({
      path: `/api/academy/admin/${kind}`,
      body,
      offline: {
        domain: "academy",
        operation: `academy.admin.${kind}`,
        city: "global",
        current,
        entityKey: "academy-admin:content",
        readPath: CATALOGUE,
        title: title || "Изменение Академии",
      },
    });
  }

  const desk = {
    send: (kind: ContentKind, body: Record<string, unknown>, current: CatalogueVersion) =>
      send(kind, body, current, titleOf(body)),
    writes: () => writes,
    resent: proposals.drop,
    changed: drawProposals,
  };
  const slots = {
    module: createSlot(host, moduleForm, desk),
    item: createSlot(host, moduleItemForm, desk),
    question: createSlot(host, questionForm, { ...desk, cancelled: () => showQuestions(undefined) }),
  };
  const allSlots = Object.values(slots);
  const slotFor = (kind: ContentKind) =>
    kind === "module" ? slots.module : kind === "question" ? slots.question : slots.item;

  function drawProposals(): void {
    const held = allSlots.map((slot) => slot.typedKey());
    const loose = mayEdit() ? proposals.list().filter(({ key }) => !held.includes(key)) : [];
    unsent.hidden = !loose.length;
    patch(unsent, proposalsHtml(loose));
  }

  function draw(source = catalogue.data): void {
    const isTeam = view.name === "team";
    everyoneBox.hidden = !isTeam;
    list.hidden = isTeam;
    const testId = view.name === "module" && view.testId;
    questions.hidden = !testId;
    if (!mayEdit()) patch(list, emptyHtml({ icon: "lock", title: NOT_ALLOWED }));
    else if (!source) patch(list, view.name === "modules" ? toolbarHtml() : html``);
    else patch(list, view.name === "module" ? moduleHtml(source, view.id) : modulesHtml(source));
    patch(questions, source && testId ? questionsHtml(source, testId) : html``);
    if (source) for (const slot of allSlots) slot.adopt(source);
  }

  async function renew(): Promise<void> {
    draw();
    await catalogue.reload();
  }

  /** Shows what is held at once, and then what the server has by now. */
  function show(next: View): void {
    view = next;
    draw();
    if (view.name === "team") everyone.open();
    else void (catalogue.data ? catalogue.refresh() : catalogue.load());
  }

  async function leaveForms(): Promise<boolean> {
    for (const slot of allSlots) if (!(await slot.leave())) return false;
    return true;
  }

  async function go(next: View): Promise<void> {
    if (await leaveForms()) show(next);
  }

  function showQuestions(testId: string | undefined): void {
    if (view.name === "module") show({ ...view, testId });
  }

  async function openQuestions(testId: string): Promise<void> {
    if (!(await slots.item.leave()) || !(await slots.question.leave())) return;
    showQuestions(testId);
    questions.scrollIntoView({ block: "nearest", behavior: "smooth" });
  }

  async function openForm(kind: ContentKind, id: string, parentId = "", typed?: Subject["typed"]): Promise<void> {
    // A lesson's or a test's form takes the place of the questions.
    if (kind === "lesson" || kind === "test") {
      if (!(await slots.question.leave())) return;
      showQuestions(undefined);
    }
    const waiting = writes.findLast(
      (write) => write.state === "waiting" && kindOf(write) === kind && id !== "" && write.body.id === id,
    );
    const known = catalogue.data;
    const source = known && waiting ? withEdit(known, kind, waiting.body) : known;
    const row = source && rowOf(source, kind, id);
    await slotFor(kind).open({ kind, id, parentId: row ? parentOf(kind, row) : parentId, source, typed });
  }

  async function openProposal(key: string): Promise<void> {
    const proposal = proposals.list().find((each) => each.key === key);
    if (!proposal || !(await leaveForms())) return;
    const { kind, values } = proposal;
    const parentId = parentOf(kind, values);
    const test = catalogue.data?.tests.find(({ id }) => id === parentId);
    if (kind === "module") show({ name: "modules" });
    else if (kind !== "question") show({ name: "module", id: parentId });
    else if (test) show({ name: "module", id: test.moduleId, testId: test.id });
    await openForm(kind, String(values.id ?? ""), parentId, proposal);
  }

  async function remove(kind: string, { dataset }: HTMLElement): Promise<void> {
    const { id = "" } = dataset;
    const source = catalogue.data;
    const row = source && isContentKind(kind) && rowOf(source, kind, id);
    if (!row || !isContentKind(kind)) return;
    const isMeant = await host.confirm(deleteQuestion(kind, titleOf(row)), { danger: true, okLabel: "Удалить" });
    if (!isMeant) return;
    report(host, await send(kind, { id, delete: true }, source.offlineCurrent, titleOf(row)), undefined, PENDING);
  }

  async function importCourse(control: HTMLElement): Promise<void> {
    if (!(await host.confirm(IMPORT_QUESTION))) return;
    const { available, current } = catalogue.data?.offlineImport ?? {};
    if (!available || !current) {
      throw new Error("Загрузите каталог с доступными исходными материалами бота при подключении");
    }
    control.setAttribute("aria-busy", "true");
    try {
      report(host, await send("import", {}, current, "Импорт из бота"), undefined, PENDING);
    } finally {
      control.removeAttribute("aria-busy");
    }
  }

  function announce(write: FollowedWrite): void {
    if (write.state !== "confirmed") return;
    const kind = kindOf(write);
    const { modules = "?", lessons = "?", tests = "?" } = write.reply;
    if (kind === "import")
      tellDone(host, write.key, `Импорт готов: модулей ${modules}, уроков ${lessons}, тестов ${tests}`);
    else if (isContentKind(kind)) tellDone(host, write.key, (write.body.delete ? DELETED : SAVED)[kind]);
  }

  function hear(next: FollowedWrite[]): void {
    writes = next;
    for (const slot of allSlots) slot.hear();
    const confirmed = writes.filter(isJustConfirmed);
    const refused = writes.filter((write) => write.state === "refused");
    if (confirmed.length) confirmedAt = performance.now();
    for (const write of confirmed) announce(write);
    for (const write of refused) {
      if (!allSlots.some((slot) => slot.typedKey() === write.key))
        tellRefused(host, write.message, write.entry.meta.title);
      warnOnFailure("[academy] a refused change stays in the outbox", () =>
        proposals.takeOver(write).then(drawProposals),
      );
    }
    const isOutdated = catalogue.data && (refused.length || confirmed.length);
    const resume = () => {
      for (const slot of allSlots) slot.resume();
    };
    if (isOutdated) void renew().finally(resume);
    // The next news, that the refused change has left the queue, comes while the catalogue is still on its way.
    else if (refused.length) resume();
  }

  bindActions(host, box, {
    click: {
      "acadm-refresh": renew,
      "acadm-team": () => go({ name: "team" }),
      "acadm-back": () => go({ name: "modules" }),
      "acadm-open": (id) => go({ name: "module", id }),
      "acadm-import": (_mark, control) => importCourse(control),
      "acadm-questions": openQuestions,
      "acadm-delete": remove,
      "acadm-module": (id) => openForm("module", id),
      "acadm-lesson": (id, { dataset }) => openForm("lesson", id, dataset.parent),
      "acadm-test": (id, { dataset }) => openForm("test", id, dataset.parent),
      "acadm-question": (id, { dataset }) => openForm("question", id, dataset.parent),
      "acadm-proposal": openProposal,
      async "acadm-drop"(key) {
        if (!(await host.confirm("Убрать несохранённый текст?", { danger: true, okLabel: "Убрать" }))) return;
        proposals.drop(key);
        drawProposals();
      },
    },
  });
  askBeforeUnload(host, () => allSlots.some((slot) => slot.isDirty()));
  followWrites(host, { operation: "academy.admin" }, hear);
  void proposals.restore().then(drawProposals);

  return {
    leave: leaveForms,
    open: () => show(view),
    refresh: (context) => (view.name === "team" ? everyone.refresh(context) : undefined),
  };
}
