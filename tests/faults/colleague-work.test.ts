// Shared work: tasks and their rules, posts and documents.
import { onTestFinished, vi } from "vitest";
import type { NoteReply } from "../../contracts/documents";
import type { PostsReply } from "../../contracts/posts";
import type { TaskListReply, TaskRulesReply } from "../../contracts/tasks";
import { globals } from "../../lib/globals";
import { tasksOf } from "../../modules/tasks/core";
import { driveOf } from "../../server/documents/records";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedForm, type SharedForms, testSharedForms } from "./colleague";
import { at, PATIENTLY, press, tap, textOf } from "./hands";

const STAND = "Оформить стенд у фонтана";
const PLAN = "Схема точек";
const PHONES = "Телефоны охраны";
const colleague = (server: InProcessServer) => server.api("owner");
/** With who and when. */
const theirs = (value: string) => new RegExp(`Виктор Лерант, [^:]*\\d:\\d\\d: ${value}`);

/**
 * Either field is enough for a match, so a colleague's new description leaves the task findable by
 * its title.
 */
async function taskIn(server: InProcessServer) {
  const { tasks } = (await colleague(server).get<TaskListReply>("/api/tasks")).body;
  return tasks.find(({ title, descr }) => title === STAND || descr === STAND);
}

/**
 * Sends just the fields given, unlike changeRule and changePost, which send the rest of the record
 * along with the change.
 */
const changeTask = (fields: object) => async (server: InProcessServer) =>
  colleague(server).send("PATCH", `/api/tasks/${(await taskIn(server))?.id}`, fields);

async function ruleIn(server: InProcessServer) {
  return (await colleague(server).get<TaskRulesReply>("/api/tasks/recurring")).body.rules[0];
}

/**
 * The rule is sent back whole, turned from the shape in which it is read into the one in which it
 * is written: checklist items become plain texts, the assignee becomes an id, and the city goes
 * under city_code. The given fields come last and win, so a new title leaves the schedule as it
 * was.
 */
const changeRule = (fields: object) => async (server: InProcessServer) => {
  const rule = await ruleIn(server);
  const { id, assignee } = rule ?? {};
  const body = { ...rule, checklist: rule?.checklist.map(({ text }) => text), assignee_employee_id: assignee?.id };
  return colleague(server).send("PATCH", `/api/tasks/recurring/${id}`, { ...body, city_code: rule?.city, ...fields });
};

/** Its write waits on the device first; only the server's receipt tells of the colleague. */
const saveIn =
  (dialog: string, line = ".task-caption") =>
  async () => {
    await press(`${dialog} [type=submit]`);
    // Joins the dialog's status line with its form problem, so the wait below sees whichever of
    // them speaks.
    const told = () => textOf(`${dialog} ${line}`) + textOf(`${dialog} [data-form-problem]`);
    // Ends when the dialog has closed, or when it says something other than that it is still
    // waiting for the server. The last dot of the pattern asks for at least one character, so an
    // empty line does not count as an answer.
    await vi.waitUntil(
      () => !at(`${dialog}[open]`) || /^(?!.*(ожидает|ждёт) (подтверждения|сервера))./.test(told()),
      PATIENTLY,
    );
  };

/**
 * Takes the first post of the reply. The form's opening, its readings and the colleague's changes
 * all rely on that being the same post.
 */
async function postIn(server: InProcessServer) {
  return (await colleague(server).get<PostsReply>("/api/posts")).body.items[0];
}

/**
 * Reads the post first and sends its title, body and city back with the change laid over them, so
 * a new title goes out with the body as it stands at that moment.
 */
const changePost = (fields: object) => async (server: InProcessServer) => {
  const { id, title, body, city } = (await postIn(server)) ?? {};
  return colleague(server).post("/api/posts", { id, title, body, city, ...fields });
};

/** The editor closes with the press. What is refused stands on the board, and comes back into the editor from there. */
async function savePost(): Promise<void> {
  await press("#postSaveDraft");
  // Settled means either that the board offers a refused post for reopening, or that no entry is
  // left in the queue. Where the page has no queue at all, that counts as empty.
  const isSettled = async () => at("[data-post-reopen]") ?? !(await globalThis.TarkelPWA?.queuedEntries())?.length;
  // The closed editor alone proves nothing, since it closes before the server has answered; both
  // conditions have to hold.
  await vi.waitUntil(async () => !at("#postDialog[open]") && (await isSettled()), PATIENTLY);
  // With nothing to reopen the save was not refused, and the editor stays closed.
  if (!at("[data-post-reopen]")) return;
  await press("[data-post-reopen]");
  // The shared test reads the typed text from the editor straight after this, so it has to be open
  // again by then.
  await vi.waitUntil(() => at("#postDialog[open]"), PATIENTLY);
}

/**
 * Goes by the name and not by the title, because the title is what both people rewrite in these
 * tests. It reads the server's own records without a request.
 */
const documentIn = ({ world }: InProcessServer) => driveOf(world).documents.find(({ name }) => name.startsWith(PLAN));

const changeDocument = (rest: string, fields: object) => async (server: InProcessServer) =>
  colleague(server).post(`/api/documents/${documentIn(server)?.id}${rest}`, fields);

/**
 * Makes the colleague's change first, then moves the document into the first folder of the
 * document's own city. The person's save thus meets a changed value and a changed place at once.
 */
const andMove = (change: SharedForm["same"]["change"]) => async (server: InProcessServer) => {
  await change(server);
  const folder = driveOf(server.world).folders.find(({ city }) => city === documentIn(server)?.city);
  await changeDocument("/move", { folderId: folder?.id })(server);
};

const DOCUMENT: SharedForm = {
  async open(server) {
    const mounted = await mountScreen("documents", "manager", { server });
    await tap(`[data-id='${documentIn(server)?.id}'] [data-docs-do=rename]`);
    return mounted;
  },
  field: "#docsMetadataName input",
  mine: { text: "Точки лета", held: "Точки лета" },
  save: saveIn("#docsMetadataDialog", ".docs-status"),
  // Needs no request, so it answers at once; the shared tests await the result either way.
  held(server) {
    const document = documentIn(server);
    return [document?.title, document?.expiresAt];
  },
  same: { change: changeDocument("", { title: "Точки осени" }), held: "Точки осени", shown: theirs("Точки осени") },
  other: { change: changeDocument("/expiry", { date: "2026-12-31" }), held: "2026-12-31" },
  gone: {
    change: (server) => colleague(server).send("DELETE", `/api/documents/${documentIn(server)?.id}`),
    said: /Этой записи больше нет/,
  },
};

/**
 * The note is found by its title, which is why the colleague's new text is sent together with the
 * same title: another one would hide the note from every later lookup.
 */
const noteIn = ({ world }: InProcessServer) => driveOf(world).documents.find(({ title }) => title === PHONES);
const changeNote = (rest: string, fields: object) => async (server: InProcessServer) =>
  colleague(server).post(`/api/documents/${noteIn(server)?.id}${rest}`, fields);
const noteText = (server: InProcessServer) =>
  colleague(server).get<NoteReply>(`/api/documents/${noteIn(server)?.id}/note`);

const TASK: SharedForm = {
  async open(server) {
    const mounted = await mountScreen("tasks", "manager", { server });
    // The task comes from the page's own list and not from a fresh request, so the dialog opens on
    // the version that the page had loaded before the colleague's change.
    const task = tasksOf(mounted.host).list.sent?.find(({ title }) => title === STAND);
    if (task) globals.openTaskEditDialog(task);
    return mounted;
  },
  field: "#taskEditDescr",
  mine: { text: "Моё описание", held: "Моё описание" },
  save: saveIn("#taskEditDialog"),
  // Only the texts of the checklist are compared: an item sent as a text with done 0 is read back
  // as ["Пункт коллеги"].
  async held(server) {
    const task = await taskIn(server);
    return [task?.descr, task?.checklist.map(({ text }) => text)];
  },
  same: {
    change: changeTask({ descr: "Описание коллеги" }),
    held: "Описание коллеги",
    shown: "Коллега: Описание коллеги",
  },
  other: { change: changeTask({ checklist: [{ text: "Пункт коллеги", done: 0 }] }), held: ["Пункт коллеги"] },
  gone: {
    change: async (server) => colleague(server).send("DELETE", `/api/tasks/${(await taskIn(server))?.id}`, {}),
    said: /Задача не найдена|больше недоступна|Этой записи больше нет/,
  },
};

/**
 * The same task form with offline access switched off. The expected words are looser here: they
 * ask for the colleague's text after a colon, without the label in front of it.
 */
const UNKEPT: SharedForm = {
  ...TASK,
  open(server) {
    // Has to come before the page is mounted, so that the page starts without offline access.
    globalThis.TarkelOfflineAccess?.setEnabled(false);
    // The switch is global and outlives the test, so it is turned back on afterwards. Registering
    // this before the form opens restores it even when the opening fails.
    onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
    return TASK.open(server);
  },
  same: { ...TASK.same, shown: /: Описание коллеги/ },
};

const FORMS: SharedForms = {
  "a note": {
    async open(server) {
      const mounted = await mountScreen("documents", "manager", { server });
      await tap(`[data-id='${noteIn(server)?.id}'] [data-docs-do=note]`);
      return mounted;
    },
    field: "#noteEditorBody",
    mine: { text: "Мой список", held: "Мой список" },
    save: saveIn("#noteEditorDialog", "#noteEditorHint"),
    // Comes from two places: the text through the API, the expiry date from the server's records.
    held: async (server) => [(await noteText(server)).body.text, noteIn(server)?.expiresAt],
    same: {
      change: changeNote("/note", { title: PHONES, body: "Список коллеги" }),
      held: "Список коллеги",
      shown: theirs("Список коллеги"),
    },
    other: { change: changeNote("/expiry", { date: "2026-12-31" }), held: "2026-12-31" },
    gone: {
      change: (server) => colleague(server).send("DELETE", `/api/documents/${noteIn(server)?.id}`),
      said: /не найден|больше нет/,
    },
  },
  "a document's name": DOCUMENT,
  "the name of a document that a colleague moves to another folder": {
    ...DOCUMENT,
    same: { ...DOCUMENT.same, change: andMove(DOCUMENT.same.change) },
    other: { ...DOCUMENT.other, change: andMove(DOCUMENT.other.change) },
  },
  "a post": {
    async open(server) {
      // The post is written under the manager's login before the page is mounted, so the board
      // already has it to edit.
      await server.api("manager").post("/api/posts", { title: "Пирс", body: "Снимаем до заката", city: "severogorsk" });
      const mounted = await mountScreen("posts", "manager", { server });
      await press(`[data-post-edit='${(await postIn(server))?.id}']`);
      return mounted;
    },
    field: "#postBody",
    mine: { text: "Снимаем до десяти", held: "Снимаем до десяти" },
    save: savePost,
    async held(server) {
      const post = await postIn(server);
      return [post?.body, post?.title];
    },
    same: {
      change: changePost({ body: "Снимаем до девяти" }),
      held: "Снимаем до девяти",
      shown: theirs("Снимаем до девяти"),
    },
    other: { change: changePost({ title: "Причал" }), held: "Причал" },
    gone: {
      change: async (server) => colleague(server).post(`/api/posts/${(await postIn(server))?.id}/delete`, {}),
      said: /Пост не найден/,
    },
  },
  "a task": TASK,
  "a task where nothing is kept on the device": UNKEPT,
  "a task's checklist where nothing is kept on the device": {
    ...UNKEPT,
    field: "[data-tsk-cl-text]",
    mine: { text: "Мой пункт", held: "Мой пункт" },
    // The pair is turned round against the plain task: the first checklist item is now the typed
    // field and the description the other one.
    async held(server) {
      const task = await taskIn(server);
      return [task?.checklist[0]?.text, task?.descr];
    },
    same: {
      change: changeTask({ checklist: [{ text: "Пункт коллеги", done: 0 }] }),
      held: "Пункт коллеги",
      shown: /: Пункт коллеги/,
    },
    other: { change: changeTask({ descr: STAND }), held: STAND },
  },
  "a recurring task": {
    async open(server) {
      const mounted = await mountScreen("tasks", "manager", { server });
      // The edit button belongs to the recurring view, so that view is chosen first.
      await press("[data-tbx-mode=recurring]");
      await press(`[data-tbx-rec-edit='${(await ruleIn(server))?.id}']`);
      return mounted;
    },
    field: "#taskRecTitle",
    mine: { text: "Моё название", held: "Моё название" },
    save: () => press("#taskRecurSaveBtn"),
    // The days are compared as a list, order included, so the colleague's schedule must be read
    // back as [2, 6].
    async held(server) {
      const rule = await ruleIn(server);
      return [rule?.title, rule?.schedule_days];
    },
    same: {
      change: changeRule({ title: "Название коллеги" }),
      held: "Название коллеги",
      shown: theirs("Название коллеги"),
    },
    other: { change: changeRule({ schedule_kind: "weekly", schedule_days: [2, 6] }), held: [2, 6] },
    gone: {
      change: async (server) =>
        colleague(server).send("DELETE", `/api/tasks/recurring/${(await ruleIn(server))?.id}`, {}),
      said: /Этой записи больше нет/,
    },
  },
};

// All eight forms describe a deletion, so each runs in all four shared tests, 32 in total.
testSharedForms(FORMS);
