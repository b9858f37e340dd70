// The writes that carry a file.
import { expect } from "vitest";
import { globals } from "../../lib/globals";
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
const NAME = "снимок.png";
const PROVED_TASK = "Снять витрину после монтажа";

const cityOf = ({ world }: InProcessServer) => cityByCode(world, CITY);
const screen = (name: string, login: string) => (server: InProcessServer) => mountScreen(name, login, { server });

function picture(): File {
  const { content } = seededPicture(0);
  return new File([content], NAME, { type: "image/png" });
}

async function drop(place: string, file = picture()): Promise<void> {
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(file);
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
  await tap(`${input}:not(:disabled)`).catch(() => {});
  const field = at<HTMLInputElement>(input);
  if (!field) throw new Error(`Nothing is ${input}`);
  field.files = files.files;
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

const dropReceipt = () => drop("#receiptsDialog[open] [data-receipts-add]:not(:disabled)");
const retryReceipts = () => press("[data-receipts-retry]");

const listed =
  (login: string, path: string, count: (reply: Record<string, never[]>) => number) => async (server: InProcessServer) =>
    count((await server.api(login).get<Record<string, never[]>>(path)).body);

testMoneyWrites({
  "an expense's receipt": {
    route: "POST /api/expenses/:id/files",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("finance", "manager", { server });
      await press("[data-finb-files]");
      await ready("[data-finb-file-add]");
      return mounted;
    },
    make: () => drop("#finbFilesDialog[open]"),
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
    before: (server) =>
      server.api("owner").post("/api/dir-expenses", { date: YESTERDAY, amount: 1500, comment: "Стол" }),
    async open(server) {
      const mounted = await mountScreen("dir", "owner", { server });
      await press("[data-ddbt-view=finance]");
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
    async make() {
      await press("[data-integrity-toggle]");
      await press("[data-integrity-resolve]");
      await pick("dialog[open] .danger-action-proof input");
      await shows(".danger-proof-name", NAME);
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
      await ready('#empAvaPreview img[src^="data:"]');
      await press("#employeeSubmit");
    },
    again: () => press("#employeeSubmit"),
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
      await pick("#invFilesDialog input[type=file]");
    },
    held: ({ world }) => [...modelPhotosOf(world).values()].flat().length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a stock-take's photo": {
    route: "POST /api/inventory-audit/files",
    login: "manager",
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
    async make() {
      await press("#postsNewBtn");
      await type("#postTitle", "Закат");
      await drop("#postDialog");
      await ready("#postShots img");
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
      await paste("body");
      await press("#addonProductForm [type=submit]");
    },
    again: () => press("#addonProductForm [type=submit]"),
    held: listed("owner", "/api/addon-products", ({ items = [] }) => items.filter(({ image_url }) => image_url).length),
    once: 1,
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
      await ready("#bugReportShots img");
      await press("#bugReportSubmit");
    },
    again: () => press("#bugReportSubmit"),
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
      await press("[data-tsk-asg-search]");
      at("[data-tsk-asg-search]")?.focus();
      await press("[data-tsk-asg]");
      await drop("#taskDialog");
      await ready("#taskAttachChips li");
      await press("#taskDialog [type=submit]");
    },
    held: listed(
      "manager",
      "/api/tasks",
      ({ tasks = [] }) => tasks.filter(({ title }) => title === "Заменить вывеску").length,
    ),
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
});

// Last, for the cabinet takes the managers' frame out of the page.
testMoneyWrites({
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
      await drop("#taskSubmitDialog[open]");
      await ready("#taskShots img");
      await press("#taskSubmitBtn");
      await expect.poll(() => at("#taskSubmitDialog[open]"), PATIENTLY).toBeNull();
    },
    held({ world }) {
      const task = tasksOf(world).find(({ title }) => title === PROVED_TASK);
      return [task?.status, task?.files.length];
    },
    once: ["review", 1],
    unanswered: "waits",
    addsUp: true,
  },
  "a gallery's photo": {
    route: "POST /api/my/galleries/:id/photos",
    login: "photographer",
    open: (server) => mountCabinet("photos", "photographer", { server }),
    async make() {
      await ready(".gallery-card input");
      const card = [...document.querySelectorAll(".gallery-card")].find(
        (each) => each.querySelector("h2")?.textContent === GALLERY,
      );
      card?.querySelector("input")?.setAttribute("data-chosen", "");
      await pick(".gallery-card input[data-chosen]");
    },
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
      await shows("#profilePasswordLogin", "@photographer");
      return mounted;
    },
    make: () => pick("#profileAvatarInput"),
    held: (server) => Boolean(cityOf(server).employees.find(({ id }) => id === "101")?.photo),
    once: true,
    unanswered: "waits",
  },
});
