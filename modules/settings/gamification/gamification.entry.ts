// The settings' tab «Геймификация»: the rules of the game for the whole network.
import type { GamifConfig } from "../../../contracts/gamif-config";
import type { Reply } from "../../../contracts/reply";
import { defineEntry } from "../../../lib/define-entry";
import { closest } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { parseGamifConfig } from "../../../lib/domain/gamif-config";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { leaderboardMemes } from "../../../lib/screen/memes/memes";
import { renderErrorState, skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { createSharedForm, type SharedForm } from "../../../lib/screen/shared-form";
import { collectGamif, misreadField } from "./collect";
import { createEditor, paintAnew } from "./redraw";
import { BLANK_ROWS } from "./rows";

/**
 * The read and the save share this address, and both answer with the bare record.
 */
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

/**
 * `hasMemes` is kept beside the config because it goes by the raw reply, which is gone once
 * parsing is done.
 */
interface Rules {
  config: GamifConfig;
  hasMemes: boolean;
}

function parseRules(reply: Reply): Rules | undefined {
  // Returns undefined and does not throw, as the shared form uses this parser directly. The read
  // below turns undefined into an error of its own.
  if (!isConfig(reply)) return undefined;
  return { config: parseGamifConfig(reply), hasMemes: Boolean(reply.leaderboardMemes) };
}

export default defineEntry({
  offers: ["setupGamifAdmin"],
  mount(host) {
    const {
      gamifForm,
      gamifGrid: grid,
      gamifHint,
      gamifSaveButton,
    } = findElements({
      gamifForm: "form",
      gamifGrid: "element",
      gamifHint: "element",
      gamifSaveButton: "button",
    });
    const editor = createEditor(grid);
    const save = createCommand(host, { keyField: false, failure: "Ошибка" });
    // The read and the form need each other: painting calls `form.show`, and the form's source
    // gives back `rules`. Both references stand inside functions, so neither may be followed until
    // both constants are set.
    const rules = createRead<Rules>(host, {
      url: () => CONFIG_PATH,
      bare: true,
      parse(reply) {
        const read = parseRules(reply);
        if (!read) throw new Error(reply.error || "Ошибка");
        return read;
      },
      paint(read) {
        // The button stays disabled until there is a record, so the skeleton cannot be saved.
        gamifSaveButton.disabled = !read;
        if (read) form.show(read);
        else paintAnew(grid, skeletonHtml(3));
      },
      failure: "Ошибка",
      onStatus: ({ failure }) => failure && renderErrorState(grid, failure.message, setupGamifAdmin),
    });
    const form: SharedForm<Rules> = createSharedForm<Rules>(host, gamifForm, {
      source: () => rules,
      parse: parseRules,
      draw({ config }) {
        // The open tab is noted before drawing and chosen again afterwards, so a save does not
        // throw the person back to another pane. At the first draw there is none, and the editor's
        // own choice stands.
        const tab = grid.querySelector<HTMLElement>("[data-gamif-editor-tab][aria-selected=true]");
        editor.draw(config, form.isDirty());
        if (tab) showPane(tab.dataset.gamifEditorTab);
      },
      read(fields) {
        const misread = misreadField(grid);
        // Comes before collecting, because collectGamif turns a text that is no number into 0:
        // «5о0» would pass as a plain zero.
        if (misread) fields.refuse("Введи число цифрами", misread.name);
        const config = collectGamif(grid);
        // collectGamif leaves out ranks without a name, so a list of nothing but nameless rows is
        // refused here as well.
        if (!config.ranks.length) fields.refuse("Нужен хотя бы один ранг");
        if (!config.levels.length) fields.refuse("Нужен хотя бы один уровень");
        return config;
      },
      valuesOf: ({ config }) => config,
      // Only a reply with a list of ranks proves the save.
      send: (body) => save.send({ path: CONFIG_PATH, body, proves: isConfig }),
      success: "Геймификация сохранена 🎮",
      // A form that is dirty right after a save was typed into while the request was under way, so
      // the hint about unsaved changes is left standing.
      saved: () => form.isDirty() || showHint("Сохранено ✓", "good"),
    });

    // The old record is dropped and the form begun before the new read starts. The memes are
    // passed on only after a load that succeeded.
    async function setupGamifAdmin(): Promise<void> {
      showHint("");
      rules.clear();
      form.begin();
      if (await rules.load()) noteMemes();
    }

    function noteMemes(): void {
      if (rules.data?.hasMemes) host.state.leaderboardMemes = rules.data.config.leaderboardMemes;
    }

    function showHint(text: string, tone = ""): void {
      paintText(gamifHint, text);
      gamifHint.dataset.tone = tone;
    }

    function noteEdit(): void {
      showHint("Есть несохранённые изменения");
    }

    // Goes by the name and not by the element, so `draw` can pass a name that it noted before
    // redrawing.
    function showPane(name: string | undefined): void {
      for (const tab of grid.querySelectorAll<HTMLElement>("[data-gamif-editor-tab]"))
        tab.setAttribute("aria-selected", String(tab.dataset.gamifEditorTab === name));
      for (const pane of grid.querySelectorAll<HTMLElement>("[data-gamif-editor-pane]"))
        pane.hidden = pane.dataset.gamifEditorPane !== name;
    }

    function addRow(kind: string): void {
      const list = grid.querySelector(`[data-gamif-rows="${CSS.escape(kind)}"]`);
      // A kind without a list in the grid or without a blank row is passed over, and no edit is
      // noted.
      const blank = BLANK_ROWS.get(kind);
      if (!list || !blank) return;
      // Only the end of the list changes, so what was typed into the other rows stays.
      list.insertAdjacentHTML("beforeend", blank.markup);
      globalThis.TarkelIcons?.hydrate(list);
      const fields = list.lastElementChild?.querySelectorAll<HTMLInputElement>('input:not([data-gamif-field="emoji"])');
      fields?.[0]?.focus();
      fields?.[0]?.select();
      // A row inserted by script fires no input event, so the hint is set by hand; deleteRow does
      // the same after a removal.
      noteEdit();
    }

    function deleteRow(button: HTMLElement): void {
      // Otherwise the focus would fall back to the top of the page.
      button.closest(".gamif-body")?.querySelector<HTMLElement>("[data-gamif-add]")?.focus({ preventScroll: true });
      button.closest("[data-gamif-row]")?.remove();
      noteEdit();
    }

    grid.addEventListener("input", ({ target }) => {
      editor.nameNewRow(target as Element);
      noteEdit();
    });
    const showField = (event: Event) => showPane(closest(event, "[data-gamif-editor-pane]")?.dataset.gamifEditorPane);
    // An invalid event does not bubble, so the grid can hear it only in the capture phase. The
    // pane of the refused field is opened because a hidden field could not be focused.
    grid.addEventListener("invalid", showField, { capture: true });
    // The handlers receive the mark's value first and the button second: showPane gets the name of
    // a tab and addRow the kind of row, while deleteRow needs only the button.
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
