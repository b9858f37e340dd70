// «Сообщить о проблеме»: what happened in the person's words, with screenshots, and where they were.
import "./problem-reports.css";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint } from "../../lib/dom/paint";
import { UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { createFormDialog } from "../../lib/screen/form-dialog";
import { FieldProblem } from "../../lib/screen/form-fields";
import { isFailed } from "../../lib/screen/outcome";
import { WEB_VERSION } from "../../lib/settings";
import { createShots } from "./shots";

const SHORTEST = 5;
const HAS_ARRIVED = "Прошлое сообщение дошло. Если есть что добавить, отправь ещё раз";

export default defineEntry({
  offers: ["openBugReport"],
  mount(host) {
    const elements = findElements({
      bugReportDialog: "dialog",
      bugReportCtx: "p",
      bugReportText: "textarea",
      bugReportShots: "div",
      bugReportAttach: "button",
      bugReportFile: "input",
    });
    const shots = createShots(host, elements);
    const send = createCommand(host, {
      failure: "Не удалось отправить",
      limitMs: UPLOAD_LIMIT_MS,
      keepAs: "tarkel:problem-report",
      keepOnDevice: true,
      // After a lost page it comes back without its screenshots, and mostly from another place.
      isOneRecord: true,
    });

    function place(): string {
      const { portalMode, route } = host.state;
      if (!portalMode) return route || location.hash.slice(1) || "главная";
      const label = document.querySelector("#portalTabs .active span");
      const tab = label && (globalThis.TarkelI18n?.sourceText(label) ?? label.textContent)?.trim();
      return tab ? `Кабинет · ${tab}` : "Кабинет";
    }

    const dialog = createFormDialog(host, elements.bugReportDialog, {
      guard: () => shots.count() > 0,
      // Whoever goes for a screenshot may find the page started anew.
      keptAs: () => "report",
      fill() {
        shots.clear();
        paint(
          elements.bugReportCtx,
          html`${icon("info")}<span>Увидим: <b>${place()}</b> · версия ${WEB_VERSION}</span>`,
        );
      },
      read(fields) {
        const message = fields.exact("message").trim();
        if (message.length < SHORTEST) throw new FieldProblem("Опиши проблему подробнее", "message");
        return message;
      },
      async send(message) {
        // The cabinet has no city but the photographer's own.
        const city = host.state.summaryCity || host.state.profile?.city || "";
        const body = { message, route: place(), appVersion: String(WEB_VERSION), city, shots: await shots.all() };
        const outcome = await send.send({ path: "/api/my/bug-report", body });
        const isKeyUsed = isFailed(outcome) && outcome.code === "IDEMPOTENCY_KEY_REUSED";
        return isKeyUsed ? { ...outcome, message: HAS_ARRIVED } : outcome;
      },
      success: "Спасибо! Передали — разберёмся 🙏",
    });
    bindActions(host, elements.bugReportDialog, {
      click: {
        "bug-attach": () => elements.bugReportFile.click(),
        "bug-shot-del": (index) => shots.remove(Number(index)),
      },
    });

    return {
      openBugReport(): void {
        dialog.open();
        elements.bugReportText.focus();
      },
    };
  },
});

declare global {
  interface Globals {
    openBugReport(): void;
  }
}
