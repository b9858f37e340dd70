// The settings' tab «Геймификация»: the rules of the game for the whole network.
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { defineEntry } from "../../../lib/define-entry";
import { closest } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { parseGamifConfig } from "../../../lib/domain/gamif-config";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { leaderboardMemes } from "../../../lib/screen/memes/memes";
import { isFailed } from "../../../lib/screen/outcome";
import { renderErrorState, skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { collectGamif, misreadField } from "./collect";
import { editorHtml } from "./panes";
import { BLANK_ROWS } from "./rows";

const CONFIG_PATH = "/api/gamif-config";

declare global {
  interface Globals {
    /** Starts from the server's record each time. */
    setupGamifAdmin(): Promise<void>;
  }
}

/** The record comes bare, without `ok`. */
function isConfig(reply: Reply): boolean {
  return Array.isArray(reply.ranks);
}

function parseRules(reply: Reply) {
  if (!isConfig(reply)) throw new Error(reply.error || "Ошибка");
  return { config: parseGamifConfig(reply), hasMemes: Boolean(reply.leaderboardMemes) };
}

/** Also when the markup is the same as last time: the person has typed into it since. */
function paintAnew(element: Element | null | undefined, content: Html): void {
  paint(element, html``);
  paint(element, content);
  if (element) leaderboardMemes.hydrate(element);
}

export default defineEntry({
  offers: ["setupGamifAdmin"],
  mount(host) {
    const {
      gamifForm: form,
      gamifGrid: grid,
      gamifHint,
      gamifSaveButton,
    } = findElements({
      gamifForm: "form",
      gamifGrid: "element",
      gamifHint: "element",
      gamifSaveButton: "button",
    });
    /** Tells whether the form was touched, or opened anew, while a save was on its way. */
    let edits = 0;
    /** A read that overtook a save would show the old rules, and the next save would bring them back. */
    let savesSettled: Promise<unknown> = Promise.resolve();

    const save = createCommand(host, { keyField: false, failure: "Ошибка" });
    const rules = createRead(host, {
      url: () => CONFIG_PATH,
      bare: true,
      parse: parseRules,
      paint(read) {
        gamifSaveButton.disabled = !read;
        paintAnew(grid, read ? editorHtml(read.config) : skeletonHtml(3));
        if (read?.hasMemes) host.state.leaderboardMemes = read.config.leaderboardMemes;
      },
      failure: "Ошибка",
      onStatus: ({ failure }) => failure && renderErrorState(grid, failure.message, setupGamifAdmin),
    });

    async function setupGamifAdmin(): Promise<void> {
      edits += 1;
      showHint("");
      rules.clear();
      await savesSettled;
      await rules.load();
    }

    function showHint(text: string, tone = ""): void {
      paintText(gamifHint, text);
      gamifHint.dataset.tone = tone;
    }

    function noteEdit(): void {
      edits += 1;
      showHint("Есть несохранённые изменения");
    }

    function refuse(message: string): void {
      showHint(message, "bad");
      host.toast(message, "error");
    }

    function showPane(name: string | undefined): void {
      for (const tab of grid.querySelectorAll<HTMLElement>("[data-gamif-editor-tab]"))
        tab.setAttribute("aria-selected", String(tab.dataset.gamifEditorTab === name));
      for (const pane of grid.querySelectorAll<HTMLElement>("[data-gamif-editor-pane]"))
        pane.hidden = pane.dataset.gamifEditorPane !== name;
    }

    async function saveGamif(): Promise<void> {
      const misread = misreadField(grid);
      if (misread) {
        showPane(misread.closest<HTMLElement>("[data-gamif-editor-pane]")?.dataset.gamifEditorPane);
        misread.focus();
        return refuse("Введи число цифрами");
      }
      const config = collectGamif(grid);
      if (!config.ranks.length) return showHint("Нужен хотя бы один ранг", "bad");
      if (!config.levels.length) return showHint("Нужен хотя бы один уровень", "bad");
      const editsSent = edits;
      showHint("Сохраняю…");
      const outcome = await save.send({ path: CONFIG_PATH, body: config, proves: isConfig });
      if (isFailed(outcome)) refuse(outcome.message);
      if (outcome.kind !== "accepted") return;
      host.toast("Геймификация сохранена 🎮");
      if (edits !== editsSent) return;
      paintAnew(grid, editorHtml(parseGamifConfig(outcome.reply)));
      showHint("Сохранено ✓", "good");
    }

    function addRow(kind: string): void {
      const list = grid.querySelector(`[data-gamif-rows="${CSS.escape(kind)}"]`);
      const blank = BLANK_ROWS.get(kind);
      if (!list || !blank) return;
      list.insertAdjacentHTML("beforeend", blank.markup);
      globalThis.TarkelIcons?.hydrate(list);
      const fields = list.lastElementChild?.querySelectorAll<HTMLInputElement>('input:not([data-gamif-field="emoji"])');
      fields?.[0]?.focus();
      fields?.[0]?.select();
      noteEdit();
    }

    function deleteRow(button: HTMLElement): void {
      // Otherwise the focus would fall back to the top of the page.
      button.closest(".gamif-body")?.querySelector<HTMLElement>("[data-gamif-add]")?.focus({ preventScroll: true });
      button.closest("[data-gamif-row]")?.remove();
      noteEdit();
    }

    form.addEventListener("submit", (event) => {
      event.preventDefault();
      savesSettled = Promise.all([savesSettled, saveGamif()]);
    });
    grid.addEventListener("input", noteEdit);
    bindActions(host, grid, {
      click: {
        "gamif-editor-tab": showPane,
        "gamif-add": addRow,
        "gamif-delete": (_mark, button) => deleteRow(button),
      },
    });
    grid.addEventListener("change", (event) => {
      const select = closest<HTMLSelectElement>(event, ".gamif-meme-slot select");
      const preview = select?.closest(".gamif-meme-slot")?.querySelector("[data-gamif-preview]");
      if (select) paintAnew(preview, leaderboardMemes.pickerPreviewHtml(select.value));
    });

    return { setupGamifAdmin };
  },
});
