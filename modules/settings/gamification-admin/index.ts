import type { GamifConfig } from "../../../contracts/gamif-config";
import type { Html } from "../../../contracts/html";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { parseGamifConfig } from "../../../lib/domain/gamif-config";
import { globals } from "../../../lib/globals";
import { type Answer, exchange, sendJson, type Transport } from "../../../lib/net/api";
import { errorMessage } from "../../../lib/parse";
import { publish } from "../../../lib/publish";
import { collectGamif } from "./collect";
import { editorHtml } from "./panes";
import { BLANK_ROWS } from "./rows";

const CONFIG_PATH = "/api/gamif-config";

const transport: Transport = {
  request: (input, init) => fetch(input, init),
  readJsonSafe: (response) => globals.readJsonSafe(response),
};

const wiredForms = new WeakSet<Element>();
/** Reads and saves take turns on one counter: the form belongs to the latest of them. */
let newestRequest = 0;
/** Tells whether the form was touched while a save was on its way. */
let edits = 0;
/** A read that overtook a save would show the old rules, and the next save would bring them back. */
let savesSettled: Promise<unknown> = Promise.resolve();

function configOf({ response, reply }: Answer): GamifConfig {
  if (!response.ok || !Array.isArray(reply.ranks)) throw new Error(reply.error || "Ошибка");
  return parseGamifConfig(reply);
}

function showHint(text: string, tone = ""): void {
  const hint = document.getElementById("gamifHint");
  paintText(hint, text);
  hint?.setAttribute("data-tone", tone);
}

function noteEdit(): void {
  edits += 1;
  showHint("Есть несохранённые изменения");
}

/** Also when the markup is the same as last time: the person has typed into it since. */
function paintAnew(host: Element | null | undefined, content: Html): void {
  paint(host, html``);
  paint(host, content);
  if (host) globalThis.TarkelLeaderboardMemes?.hydrate(host);
}

async function saveGamif(grid: HTMLElement): Promise<void> {
  const config = collectGamif(grid);
  if (!config.ranks.length) return showHint("Нужен хотя бы один ранг", "bad");
  if (!config.levels.length) return showHint("Нужен хотя бы один уровень", "bad");
  const [ticket, editsSent] = [++newestRequest, edits];
  showHint("Сохраняю…");
  try {
    const stored = configOf(await sendJson(transport, "POST", CONFIG_PATH, config));
    globals.showToast("Геймификация сохранена 🎮");
    if (ticket !== newestRequest || edits !== editsSent) return;
    paintAnew(grid, editorHtml(stored));
    showHint("Сохранено ✓", "good");
  } catch (error) {
    if (ticket === newestRequest) showHint(errorMessage(error, "Ошибка"), "bad");
    globals.showToast(errorMessage(error, "Ошибка"), "error");
  }
}

function showPane(grid: HTMLElement, chosen: HTMLElement): void {
  for (const tab of grid.querySelectorAll("[data-gamif-editor-tab]")) {
    tab.setAttribute("aria-selected", String(tab === chosen));
  }
  for (const pane of grid.querySelectorAll<HTMLElement>("[data-gamif-editor-pane]")) {
    pane.hidden = pane.dataset.gamifEditorPane !== chosen.dataset.gamifEditorTab;
  }
}

function addRow(grid: HTMLElement, kind: string): void {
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

function showMemePreview(select: HTMLSelectElement): void {
  const preview = globalThis.TarkelLeaderboardMemes?.pickerPreviewHtml(select.value);
  if (preview) paintAnew(select.closest(".gamif-meme-slot")?.querySelector("[data-gamif-preview]"), preview);
}

function wireGamifForm(form: HTMLElement, grid: HTMLElement): void {
  if (wiredForms.has(form)) return;
  wiredForms.add(form);
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    savesSettled = Promise.all([savesSettled, saveGamif(grid)]);
  });
  grid.addEventListener("input", noteEdit);
  grid.addEventListener("change", (event) => {
    const select = closest<HTMLSelectElement>(event, ".gamif-meme-slot select");
    if (select) showMemePreview(select);
  });
  grid.addEventListener("click", (event) => {
    const button = closest(event, "button");
    if (button?.dataset.gamifEditorTab) showPane(grid, button);
    else if (button?.dataset.gamifAdd) addRow(grid, button.dataset.gamifAdd);
    else if (button?.matches("[data-gamif-delete]")) deleteRow(button);
  });
}

/** Runs at every opening of the settings, and starts from the server's record each time. */
async function setupGamifAdmin(): Promise<void> {
  const [block, tab, form, grid, saveButton] = [
    "gamifAdminBlock",
    "gamifTabBtn",
    "gamifForm",
    "gamifGrid",
    "gamifSaveButton",
  ].map((id) => document.getElementById(id));
  if (!block || !form || !grid) return;
  const mayEdit = globals.state.profile?.can_approve === true;
  for (const part of [block, tab]) part?.toggleAttribute("hidden", !mayEdit);
  if (!mayEdit) return;

  const ticket = ++newestRequest;
  saveButton?.toggleAttribute("disabled", true);
  showHint("");
  paint(grid, globals.skeletonHtml(3));
  try {
    await savesSettled;
    const answer = await exchange(transport, CONFIG_PATH, { cache: "no-store" });
    if (ticket !== newestRequest) return;
    const config = configOf(answer);
    paintAnew(grid, editorHtml(config));
    if (answer.reply.leaderboardMemes) globals.state.leaderboardMemes = config.leaderboardMemes;
    wireGamifForm(form, grid);
    saveButton?.toggleAttribute("disabled", false);
  } catch (error) {
    if (ticket === newestRequest) globals.renderErrorState(grid, errorMessage(error, "Ошибка"), setupGamifAdmin);
  }
}

export const gamificationAdmin = publish("TarkelGamificationAdmin", { setupGamifAdmin });

declare global {
  var TarkelGamificationAdmin: typeof gamificationAdmin | undefined;
}
