import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { globals } from "../../lib/globals";
import { problemReports } from "../../server/problem-reports/routes";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

async function pictureOf(width: number, height: number, name = "image.png"): Promise<File> {
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  canvas.getContext("2d")?.fillRect(0, 0, width / 2, height);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  return new File([blob ?? ""], name, { type: "image/png" });
}

function paste(...files: File[]): void {
  const clipboardData = new DataTransfer();
  for (const file of files) clipboardData.items.add(file);
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  find("#bugReportText").dispatchEvent(event);
}

const shots = () => [...document.querySelectorAll<HTMLImageElement>("#bugReportShots img")];

test("an observer's report goes out with its pasted screenshots; one without an answer stays as it was typed", async () => {
  const { server, host, toasts } = await mountScreen("problem-reports", "observer");
  host.state.route = "summary";
  globals.openBugReport();
  expect(find("#bugReportCtx").textContent).toContain("Увидим: summary · версия 1209");
  await userEvent.type(find("#bugReportText"), "Упал");
  find("#bugReportSubmit").click();
  await expect.poll(() => find("#bugReportForm").textContent).toContain("Опиши проблему подробнее");

  paste(await pictureOf(4000, 3000), await pictureOf(1000, 700));
  await expect
    .poll(() => shots().map((shot) => [shot.naturalWidth, shot.naturalHeight]))
    .toEqual([
      [1600, 1200],
      [1000, 700],
    ]);
  const lost = server.switches.dropReply({ method: "POST", path: "/api/my/bug-report" });
  await userEvent.type(find("#bugReportText"), " отчёт");
  find("#bugReportSubmit").click();
  await lost.hit;
  await expect.poll(() => find("#bugReportForm").textContent).toContain("Нет сети — проверь подключение и повтори");
  lost.off();
  expect([find<HTMLTextAreaElement>("#bugReportText").value, shots().length]).toEqual(["Упал отчёт", 2]);

  find("#bugReportSubmit").click();
  await expect.poll(() => toasts).toEqual(["Спасибо! Передали — разберёмся 🙏"]);
  expect(find<HTMLDialogElement>("#bugReportDialog").open).toBe(false);
  expect(problemReports(server.world)).toMatchObject([
    { message: "Упал отчёт", route: "summary", city: "severogorsk", shots: [{ type: "image/jpeg" }, {}] },
  ]);
});

const typed = () => find<HTMLTextAreaElement>("#bugReportText").value;

test("a report whose page was lost before the answer comes back, and sent again is still one", async () => {
  const { server } = await mountScreen("problem-reports", "photographer");
  globals.openBugReport();
  await userEvent.type(find("#bugReportText"), "Не считает чеки");
  const lost = server.switches.dropReply({ method: "POST", path: "/api/my/bug-report" });
  find("#bugReportSubmit").click();
  await lost.hit;
  lost.off();
  // The phone has ended the installed app.
  sessionStorage.clear();
  const { toasts } = await mountScreen("problem-reports", "photographer", { server });
  globals.openBugReport();
  await expect.poll(typed).toBe("Не считает чеки");
  find("#bugReportSubmit").click();
  await expect.poll(() => toasts.join()).toContain("Спасибо!");
  expect(problemReports(server.world)).toHaveLength(1);
});

test("a report with a screenshot whose page was lost is not sent again without it", async () => {
  const { server } = await mountScreen("problem-reports", "photographer");
  globals.openBugReport();
  await userEvent.type(find("#bugReportText"), "Не считает чеки");
  paste(await pictureOf(10, 10));
  await expect.poll(() => shots().length).toBe(1);
  const lost = server.switches.dropReply({ method: "POST", path: "/api/my/bug-report" });
  find("#bugReportSubmit").click();
  await lost.hit;
  lost.off();
  await mountScreen("problem-reports", "photographer", { server });
  globals.openBugReport();
  await expect.poll(typed).toBe("Не считает чеки");
  find("#bugReportSubmit").click();
  await expect.poll(() => find("#bugReportForm").textContent).toContain("Прошлое сообщение дошло");
  expect(problemReports(server.world)).toHaveLength(1);
});

test("four screenshots at most, however they come; the others close up, and a new report begins empty", async () => {
  const { toasts } = await mountScreen("problem-reports", "manager");
  globals.openBugReport();
  const pictures = await Promise.all([10, 20, 30, 40, 50].map((width) => pictureOf(width, 10, `${width}.png`)));
  paste(...pictures.slice(0, 3));
  paste(...pictures.slice(3));
  await expect.poll(() => toasts).toEqual(["Максимум 4 скриншота"]);
  await expect.poll(() => shots().map(({ naturalWidth }) => naturalWidth)).toEqual([10, 20, 30, 40]);
  expect(find<HTMLButtonElement>("#bugReportAttach").disabled).toBe(true);
  find("[data-bug-shot-del='1']").click();
  await expect
    .poll(() => shots().map(({ naturalWidth, alt }) => [naturalWidth, alt]))
    .toEqual([
      [10, "скрин 1"],
      [30, "скрин 2"],
      [40, "скрин 3"],
    ]);
  find("#bugReportCancel").click();
  // Three pictures are not thrown away by a slip.
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  find("#confirmOkBtn").click();
  await expect.poll(() => find<HTMLDialogElement>("#bugReportDialog").open).toBe(false);
  globals.openBugReport();
  expect(shots()).toEqual([]);
});

test("a photographer's report names the cabinet and the city", async () => {
  const { server, host, toasts } = await mountScreen("problem-reports", "photographer");
  host.state.portalMode = true;
  globals.openBugReport();
  await userEvent.type(find("#bugReportText"), "Не считает чеки");
  find("#bugReportSubmit").click();
  await expect.poll(() => toasts.length).toBe(1);
  expect(problemReports(server.world)).toMatchObject([{ route: "Кабинет", city: "severogorsk", shots: [] }]);
});
