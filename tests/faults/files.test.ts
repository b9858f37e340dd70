// The writes that carry a file.
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { commands } from "vitest/browser";
import { globals } from "../../lib/globals";
import { ASSIGNEES } from "../../lib/screen/task-assignees";
import { mountCabinet } from "../../modules/portal/cabinet.fixture";
import { chatOf } from "../../server/chat/chat";
import { directorExpensesOf } from "../../server/director/records";
import { expensesOf } from "../../server/expenses/records";
import { seededPicture } from "../../server/galleries/seed/pictures";
import { galleriesOf } from "../../server/galleries/store";
import { auditLog } from "../../server/ground/audit";
import { cityByCode } from "../../server/ground/rights";
import type { InProcessServer } from "../../server/in-process";
import { modelPhotosOf } from "../../server/inventory/models";
import { problemReports } from "../../server/problem-reports/routes";
import { tasksOf } from "../../server/tasks/records";
import { dayOf } from "../../server/workday/days";
import { mountScreen } from "../support/mount-screen";
import { agree, at, explain, PATIENTLY, press, pressTab, ready, shows, tap, type } from "./hands";
import { testMoneyWrites } from "./money-write";

const CITY = "severogorsk";
const YESTERDAY = "2026-07-15";
const GALLERY = "Мария и Олег";
/**
 * Carried by each picture made here, so that some readers can count files by name.
 */
const NAME = "снимок.png";
const PROVED_TASK = "Снять витрину после монтажа";

/** What is not ready when the button is pressed has to arrive all the same. */
const PHOTO_MS = 2000;

/** Forms into which a row below has put a picture. */
const tried = new Set<string>();

/**
 * The form around the place comes first, then the first form of the dialog around it, as closest
 * also matches the place itself when a picture is dropped on the dialog. A paste on the body has
 * neither and gives undefined, which the listener below stores as an empty id.
 */
const formAt = (place: Element) => (place.closest("form") ?? place.closest("dialog")?.querySelector("form"))?.id;

beforeAll(() => {
  // Listens in the capture phase on the document, so the form is noted even if a handler further
  // down stops the event. The set grows over the whole run and is read by the test of all forms
  // below, which therefore has to come after these rows.
  const note = ({ target }: Event) => target instanceof Element && tried.add(formAt(target) ?? "");
  for (const type of ["drop", "paste", "change"]) document.addEventListener(type, note, { capture: true });
});

beforeEach(() => {
  // The real method is taken before the spy is set, since a call through the prototype would come
  // back to the spy.
  const { toBlob } = HTMLCanvasElement.prototype;
  vi.spyOn(HTMLCanvasElement.prototype, "toBlob").mockImplementation(function (this: HTMLCanvasElement, done, ...how) {
    // Encodes as usual, with the same type and quality, but hands the blob over two seconds late.
    // A form submitted straight after a drop is thus still without its picture if it draws the
    // picture through a canvas.
    toBlob.call(this, (blob) => setTimeout(done, PHOTO_MS, blob), ...how);
  });
});

const cityOf = ({ world }: InProcessServer) => cityByCode(world, CITY);
const screen = (name: string, login: string) => (server: InProcessServer) => mountScreen(name, login, { server });

/**
 * The place is handed on to choose the seeded picture, while the file name stays the same for
 * each.
 */
function picture(place = 0): File {
  const { content } = seededPicture(place);
  return new File([content], NAME, { type: "image/png" });
}

/**
 * With no files given, one default picture is dropped. The event bubbles, so handlers set on a
 * parent get it too, and it is cancelable, as a real drop is.
 */
async function drop(place: string, ...files: File[]): Promise<void> {
  const dataTransfer = new DataTransfer();
  for (const file of files.length ? files : [picture()]) dataTransfer.items.add(file);
  (await ready(place)).dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
}

async function paste(place: string): Promise<void> {
  const clipboardData = new DataTransfer();
  clipboardData.items.add(picture());
  (await ready(place)).dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
}

async function pick(input: string): Promise<void> {
  const files = new DataTransfer();
  files.items.add(picture());
  // A failed tap does not matter, for instance on a hidden input, because the file is put straight
  // into the field below.
  await tap(`${input}:not(:disabled)`).catch(() => {});
  const field = at<HTMLInputElement>(input);
  if (!field) throw new Error(`Nothing is ${input}`);
  // A FileList has no constructor, so it is borrowed from a DataTransfer. Setting it from code
  // fires no event, which is why change is sent by hand on the next line.
  field.files = files.files;
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

/**
 * Gives the number of files of each task with this title. One task with its file reads [1], a task
 * saved without it [0], two tasks [1, 1], and no task an empty list, so a lost file and a doubled
 * task both show.
 */
const taskWithFiles =
  (named: string) =>
  ({ world }: InProcessServer) =>
    tasksOf(world).flatMap(({ title, files }) => (title === named ? [files.length] : []));

const dropReceipt = () => drop("#receiptsDialog[open] [data-receipts-add]:not(:disabled)");
const retryReceipts = () => press("[data-receipts-retry]");

/**
 * Reads the outcome through a fresh request under the given login and leaves the counting to the
 * row. The rows default the list they take to empty, so a reply without it counts as zero.
 */
const listed =
  (login: string, path: string, count: (reply: Record<string, never[]>) => number) => async (server: InProcessServer) =>
    count((await server.api(login).get<Record<string, never[]>>(path)).body);

testMoneyWrites({
  "an expense's receipt": {
    route: "POST /api/expenses/:id/files",
    login: "manager",
    // Waiting for the add button makes sure the dialog of files is there before make drops on it.
    async open(server) {
      const mounted = await mountScreen("finance", "manager", { server });
      await press("[data-finb-files]");
      await ready("[data-finb-file-add]");
      return mounted;
    },
    make: () => drop("#finbFilesDialog[open]"),
    // Counts by file name over all expenses of the city, so the row need not know whose dialog was
    // opened.
    held: (server) =>
      expensesOf(cityOf(server)).flatMap(({ files }) => files.filter(({ name }) => name === NAME)).length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a new expense's receipt": {
    route: "POST /api/expenses/:id/files",
    login: "manager",
    open: screen("expenses.dialogs", "manager"),
    // The picture goes in before the submit and may still be in preparation when the button is
    // pressed. The amount 777 marks the new expense for held: [0] would mean it was saved without
    // its receipt, and [1, 1] that it was saved twice.
    async make() {
      await globals.openExpenseDialog();
      await type("#expenseForm [name=amount]", "777");
      await drop("#expenseDialog[open]");
      await press("#expenseForm [type=submit]");
    },
    held: (server) => expensesOf(cityOf(server)).flatMap(({ amount, files }) => (amount === 777 ? [files.length] : [])),
    once: [1],
    unanswered: "waits",
    addsUp: true,
  },
  "a document": {
    route: "POST /api/documents",
    login: "manager",
    open: screen("documents", "manager"),
    // Hands the file to the page's own upload function, with no drop or chooser between.
    make: () => globals.docsUploadFiles([picture()]),
    held: listed(
      "manager",
      `/api/documents/search?q=${encodeURIComponent(NAME)}`,
      ({ results = [] }) => results.length,
    ),
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a transfer's receipt": {
    route: "POST /api/shipment-receipt",
    login: "manager",
    open: screen("summary", "manager"),
    make: () => drop(`[data-date="${YESTERDAY}"] .ship-cell`),
    held: (server) => dayOf(cityOf(server), YESTERDAY).payments.shipment.receipts.length,
    once: 1,
    unanswered: "repeats",
    again: retryReceipts,
    // Opens the dialog from the day's row first, because open of this row only mounts the screen
    // and make drops on the table cell. The two receipt rows below open their dialog in open, so
    // their resume is the retry alone.
    async resume() {
      await press(`[data-date="${YESTERDAY}"] [data-ship-attach]`);
      await retryReceipts();
    },
    addsUp: true,
  },
  "the receipt of a regional manager's pay": {
    route: "POST /api/regional-salary-receipt",
    login: "owner",
    async open(server) {
      const mounted = await mountScreen("summary", "owner", { server });
      await press(`[data-date="${YESTERDAY}"] [data-regpay-attach]`);
      return mounted;
    },
    make: dropReceipt,
    held: (server) => dayOf(cityOf(server), YESTERDAY).payments.regional.receipts.length,
    once: 1,
    unanswered: "repeats",
    again: retryReceipts,
    resume: retryReceipts,
    addsUp: true,
  },
  "a director's receipt": {
    route: "POST /api/dir-expense-receipt",
    login: "owner",
    // Adds the expense that will take the receipt. It is expected to be the last record, which is
    // how both open and held find it.
    before: (server) =>
      server.api("owner").post("/api/dir-expenses", { date: YESTERDAY, amount: 1500, comment: "Стол" }),
    async open(server) {
      const mounted = await mountScreen("dir", "owner", { server });
      await press("[data-ddbt-view=finance]");
      // The id comes from the server's records, read after before has added the expense.
      await press(`[data-dir-expense-receipt="${directorExpensesOf(server.world).at(-1)?.id}"]`);
      return mounted;
    },
    make: dropReceipt,
    held: ({ world }) => directorExpensesOf(world).at(-1)?.files.length,
    once: 1,
    unanswered: "repeats",
    again: retryReceipts,
    resume: retryReceipts,
    addsUp: true,
  },
  "the proof of a reviewed discrepancy": {
    route: "POST /api/audit-review/resolve",
    login: "owner",
    open: screen("integrity", "owner"),
    // The order follows the page: unfold the list, start the resolution, attach the proof in the
    // dialog that this opens, then give the explanation.
    async make() {
      await press("[data-integrity-toggle]");
      await press("[data-integrity-resolve]");
      await pick("dialog[open] .danger-action-proof input");
      await explain("Сверено с кассой");
    },
    held: ({ world }) => auditLog(world).filter(({ action }) => action === "audit_review.resolve").length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "an employee's photo": {
    route: "POST /api/employees/set-avatars",
    login: "manager",
    open: screen("team", "manager"),
    async make() {
      await press('[data-emp-id="101"] [data-team-action=edit]');
      await ready("#employeeSubmit");
      await paste("#employeeDialog[open]");
      await press("#employeeSubmit");
    },
    again: () => press("#employeeSubmit"),
    // Says only whether there is a photo. Sending it again leaves this true, so the row cannot
    // tell one write from two and, unlike the rows that count, has no addsUp.
    held: (server) => Boolean(cityOf(server).employees.find(({ id }) => id === "101")?.photo),
    once: true,
    unanswered: "repeats",
  },
  "a photo of a thing in stock": {
    route: "POST /api/inventory/:id/files",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("inventory", "manager", { server });
      await press("[data-inv-mode=catalog]");
      await press("#inbList [data-inb-files]");
      // The counter's text is awaited so that the drop comes after the dialog has shown its files.
      await shows("#invFilesCount", /из 50/);
      return mounted;
    },
    make: () => drop("#invFilesDialog[open]"),
    held: listed("manager", `/api/inventory?city=${CITY}`, ({ items = [] }) =>
      items.reduce((sum, { filesCount }) => sum + filesCount, 0),
    ),
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "the photo of a model": {
    route: "POST /api/inventory/:id/model-photo",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("inventory", "manager", { server });
      await press("[data-inv-mode=catalog]");
      await press("#inbList [data-inb-files]");
      await ready("[data-inv-model-pick]");
      return mounted;
    },
    async make() {
      await press("[data-inv-model-pick]");
      // The press above comes first, then the file is put into the dialog's input directly, so no
      // system chooser has to be worked.
      await pick("#invFilesDialog input[type=file]");
    },
    // Flattens the lists of all models into one, so a photo counts whichever model it landed on.
    held: ({ world }) => [...modelPhotosOf(world).values()].flat().length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a stock-take's photo": {
    route: "POST /api/inventory-audit/files",
    login: "manager",
    // The photos belong to a stock-take, so one is started over the API before the screen is
    // mounted.
    before: (server) => server.api("manager").post("/api/inventory/audit/start", { city: CITY }),
    async open(server) {
      const mounted = await mountScreen("inventory", "manager", { server });
      await press("[data-inb-audit-photos]");
      await shows("#invAuditPhotosCount", /фото/);
      return mounted;
    },
    make: () => pick("#invAuditPhotosInput"),
    held: listed("manager", `/api/inventory-audit/files?city=${CITY}&month=2026-07`, ({ items = [] }) => items.length),
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a post with a photo": {
    route: "POST /api/posts",
    login: "manager",
    open: screen("posts", "manager"),
    // The reader below counts a post only if it has this title and exactly one photo. A post that
    // went out without its picture counts as zero, just like no post at all.
    async make() {
      await press("#postsNewBtn");
      await type("#postTitle", "Закат");
      await drop("#postDialog");
      await press("#postSubmitBtn");
    },
    held: listed(
      "owner",
      `/api/posts?city=${CITY}`,
      ({ items = [] }) => items.filter(({ title, photoCount }) => title === "Закат" && photoCount === 1).length,
    ),
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a broadcast with a picture": {
    route: "POST /api/broadcasts",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("team", "manager", { server });
      await globals.openBroadcastDialog();
      return mounted;
    },
    async make() {
      await type("#brText", "Завтра в десять");
      await drop("#broadcastDialog");
      await press("#brSendBtn");
      // The sending asks for consent, so the press on the button alone does not finish this write.
      await agree();
    },
    held: listed(
      "manager",
      "/api/broadcasts",
      ({ items = [] }) => items.filter(({ text }) => text === "Завтра в десять").length,
    ),
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a product's photo": {
    route: "POST /api/addon-products/:id/image",
    login: "owner",
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#addonProductsTabBtn");
      return mounted;
    },
    async make() {
      await press("[data-addon-edit]");
      await ready("#addonProductForm [type=submit]");
      // Pasted on the page's body, not on a field of the form, so the picture has to reach the
      // open form from there. The wait above makes sure that form is ready.
      await paste("body");
      await press("#addonProductForm [type=submit]");
    },
    again: () => press("#addonProductForm [type=submit]"),
    held: listed("owner", "/api/addon-products", ({ items = [] }) => items.filter(({ image_url }) => image_url).length),
    once: 1,
    unanswered: "repeats",
  },
  "the photo of one's own account": {
    route: "POST /api/profile",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("settings", "manager", { server });
      await ready("#profileForm [type=submit]");
      return mounted;
    },
    async make() {
      await paste("#profileForm");
      await press("#profileForm [type=submit]");
    },
    again: () => press("#profileForm [type=submit]"),
    // Read from the account and not from the list of employees, which serves the other rows about
    // a person's photo.
    held: (server) => Boolean(server.account("manager").avatar),
    once: true,
    unanswered: "repeats",
  },
  "a problem's screenshot": {
    route: "POST /api/my/bug-report",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("problem-reports", "manager", { server });
      globals.openBugReport();
      return mounted;
    },
    async make() {
      await type("#bugReportText", "Упал отчёт");
      await paste("#bugReportDialog[open]");
      await press("#bugReportSubmit");
    },
    again: () => press("#bugReportSubmit"),
    // The number of screenshots of each report: [1] is one report with its picture, [0] a report
    // that lost it, and [1, 1] a report sent twice.
    held: ({ world }) => problemReports(world).map(({ shots }) => shots.length),
    once: [1],
    unanswered: "repeats",
    addsUp: true,
  },
  "a file of a chat message": {
    route: "POST /api/team-chat/rooms/:room/attachments",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("chats", "manager", { server });
      await press('[data-chat-room="team:severogorsk"]');
      await ready("[data-chat-place=composer] textarea");
      return mounted;
    },
    // The drop alone is the write here: no message is sent, and held looks at the uploads of the
    // room.
    make: () => drop("[data-chat-place=feed]"),
    held: ({ world }) =>
      chatOf(world)
        .rooms.get("team:severogorsk")
        ?.uploads.filter(({ name }) => name === NAME).length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a new task with a file": {
    route: "POST /api/tasks",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("tasks.create", "manager", { server });
      globals.openTaskDialog();
      return mounted;
    },
    async make() {
      await type("#taskTitle", "Заменить вывеску");
      await type("#taskDue", "2026-08-01");
      // An assignee is chosen through the search field, which is pressed and then focused before
      // an entry of the list is pressed.
      await press("[data-tsk-asg-search]");
      at("[data-tsk-asg-search]")?.focus();
      await press("[data-tsk-asg]");
      await drop("#taskDialog");
      await press("#taskDialog [type=submit]");
    },
    held: taskWithFiles("Заменить вывеску"),
    once: [1],
    unanswered: "waits",
    addsUp: true,
  },
  "a new task of a start without a network": {
    route: "POST /api/tasks",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("tasks.offline-task", "manager", { server });
      const { profile } = mounted.host.state;
      // The form for work without a network is opened only after the list of assignees has been
      // requested and its saved copy can be read, since make then ticks a person in that form.
      await mounted.host.transport.request(ASSIGNEES);
      await vi.waitUntil(() => globalThis.TarkelOfflineReads?.getSaved(ASSIGNEES));
      // Without a profile nothing is opened, and the row then fails at the first wait in make.
      if (profile) await globals.openOfflineTask?.({ profile, city: CITY });
      return mounted;
    },
    async make() {
      await ready("#offlineTaskSubmit");
      await type("#offlineTaskForm [name=title]", "Без сети");
      await type("#offlineTaskForm [name=due_date]", "2026-08-01");
      await press("#offlineTaskForm [name=assignees]");
      await drop("#offlineTaskDialog");
      await press("#offlineTaskSubmit");
    },
    held: taskWithFiles("Без сети"),
    once: [1],
    unanswered: "waits",
    addsUp: true,
  },
  "the picture for which a change is closed": {
    route: "POST /api/audit-review/resolve",
    login: "owner",
    // An expense added by the manager gives the owner's history a change to review.
    before: (server) =>
      server.api("manager").post("/api/expenses", { city: CITY, date: YESTERDAY, amount: 700, category: "Прочее" }),
    open: screen("history", "owner"),
    async make() {
      await press("[data-history-open]");
      await press("[data-history-review]");
      await type("#auditReviewReason", "По снимку");
      await drop("#auditReviewDialog[open]");
      await press("#auditReviewSubmit");
    },
    // Searches the whole event as text, so the reason is found in whichever field it is kept. The
    // other row with this route counts by the action instead.
    held: ({ world }) => auditLog(world).filter((event) => JSON.stringify(event).includes("По снимку")).length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "the proof of a task": {
    route: "POST /api/tasks/photo",
    login: "photographer",
    async open(server) {
      const mounted = await mountScreen("tasks.own", "photographer", { server });
      await globals.openMyTasksDialog();
      return mounted;
    },
    async make() {
      await press('.tsk-card:has([title="Нужно фото-подтверждение"]) [data-tsk-toggle]');
      await press("[data-tsk-act=submit]");
      // Two pictures in one drop, both with the same file name, so held expects two files and a
      // merge by name would show as one.
      await drop("#taskSubmitDialog[open]", picture(), picture(1));
      await press("#taskSubmitBtn");
      // Waits until the dialog has closed, so make does not end while the form is still sending.
      await expect.poll(() => at("#taskSubmitDialog[open]"), PATIENTLY).toBeNull();
    },
    held({ world }) {
      // Status and file count are read together: ["review", 1] would be a task handed in with a
      // picture missing. A task that is not found gives two undefined values.
      const task = tasksOf(world).find(({ title }) => title === PROVED_TASK);
      return [task?.status, task?.files.length];
    },
    once: ["review", 2],
    unanswered: "waits",
    addsUp: true,
  },
});

/** Dropped on it, or through a chooser of its own. */
function takesPictures(form: HTMLFormElement): boolean {
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(picture());
  // A page marks a place for dropping by cancelling dragover, and dispatchEvent returns false for
  // a cancelled event, hence the negation.
  const isTaken = !form.dispatchEvent(new DragEvent("dragover", { dataTransfer, bubbles: true, cancelable: true }));
  // An input with no accept takes files of each kind, so it counts too. One with
  // accept="image/png" matches, one with accept=".xlsx" does not.
  return isTaken || form.querySelector("[type=file]:is(:not([accept]), [accept*=image])") !== null;
}

test("each form that takes pictures is tried with one that is not ready when the button is pressed", async () => {
  const { host } = await mountScreen("home", "owner");
  const { entries } = await commands.testPage();
  // Loads each entry whose markup has a form into one page, so that document.forms below lists
  // them together. The other entries yield false, which Promise.all lets through.
  await Promise.all(entries.map(({ id, markup }) => markup.includes("<form") && host.load(id)));
  const taking = [...document.forms].filter(takesPictures).map(({ id }) => id);
  // Guards the next check, which an empty list would pass without having compared anything.
  expect(taking.length).toBeGreaterThan(5);
  // Compares ids with those noted by the listeners, so a failure names the forms that still need a
  // row. Run by itself, without the rows above, this test finds none of them tried.
  expect(taking.filter((id) => !tried.has(id))).toEqual([]);
});

// Last, for the cabinet takes the managers' frame out of the page.
testMoneyWrites({
  "a gallery's photo": {
    route: "POST /api/my/galleries/:id/photos",
    login: "photographer",
    open: (server) => mountCabinet("photos", "photographer", { server }),
    async make() {
      await ready(".gallery-card input");
      const card = [...document.querySelectorAll(".gallery-card")].find(
        (each) => each.querySelector("h2")?.textContent === GALLERY,
      );
      // Marks the input of the card with this exact heading, so that pick can address it by
      // selector. If no card matches, nothing is marked and pick throws.
      card?.querySelector("input")?.setAttribute("data-chosen", "");
      await pick(".gallery-card input[data-chosen]");
    },
    // Counts all photos of the gallery, not only the new one: it is expected to start with three,
    // so one upload makes 4 and a doubled one 5.
    held: ({ world }) => world.cities.flatMap(galleriesOf).find(({ title }) => title === GALLERY)?.photos.length,
    once: 4,
    unanswered: "waits",
    addsUp: true,
  },
  "one's own photo": {
    route: "POST /api/my/avatar",
    login: "photographer",
    async open(server) {
      const mounted = await mountCabinet("profile", "photographer", { server });
      // The login on the page shows that the profile has been filled in, and only then is the
      // photo chosen.
      await shows("#profilePasswordLogin", "@photographer");
      return mounted;
    },
    make: () => pick("#profileAvatarInput"),
    // The photographer's own photo is read from employee 101, the same record that the manager's
    // row about an employee's photo changes.
    held: (server) => Boolean(cityOf(server).employees.find(({ id }) => id === "101")?.photo),
    once: true,
    unanswered: "waits",
  },
});
