/*
 * Reads the gamification rules, paints them as an editor and sends the whole form back on submit.
 * `bind` has to run before the rest, because it fills the module variables for the host, the read
 * and the save command. Opening the tab drops the old data, waits for saves under way and then
 * reads. A save paints the server's reply only if a shared counter shows that nothing was edited
 * or reopened meanwhile. The listeners sit on the form and the grid, not on the rows, so they
 * outlive each repaint of the grid's contents.
 */
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { parseGamifConfig } from "../../../lib/domain/gamif-config";
import { publish } from "../../../lib/publish";
import { type Command, createCommand } from "../../../lib/screen/command";
import { leaderboardMemes } from "../../../lib/screen/memes/memes";
import { isFailed } from "../../../lib/screen/outcome";
import { renderErrorState, skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead, type Read } from "../../../lib/screen/read";
import { collectGamif, misreadField } from "./collect";
import { editorHtml } from "./panes";
import { BLANK_ROWS } from "./rows";

const CONFIG_PATH = "/api/gamif-config";

let host: Host;
let rules: Read<unknown>;
let save: Command;
/**
 * Setup runs at each opening, and a second set of listeners would send each submit twice. Being
 * weak, the set does not keep a removed form in memory.
 */
const wiredForms = new WeakSet<Element>();
/** Tells whether the form was touched, or opened anew, while a save was on its way. */
let edits = 0;
/** A read that overtook a save would show the old rules, and the next save would bring them back. */
let savesSettled: Promise<unknown> = Promise.resolve();

/** The record comes bare, without `ok`. */
function isConfig(reply: Reply): boolean {
  // A list under `ranks` is what tells the record from an error. Both the read and the proof of a
  // save rely on this test.
  return Array.isArray(reply.ranks);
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
function paintAnew(element: Element | null | undefined, content: Html): void {
  paint(element, html``);
  paint(element, content);
  if (element) leaderboardMemes.hydrate(element);
}

function refuse(message: string): void {
  showHint(message, "bad");
  host.toast(message, "error");
}

function showField(grid: HTMLElement, field: HTMLElement): void {
  const pane = field.closest<HTMLElement>("[data-gamif-editor-pane]")?.dataset.gamifEditorPane;
  const tab = grid.querySelector<HTMLElement>(`[data-gamif-editor-tab="${pane}"]`);
  // The pane has to be shown before the focus moves, because a field inside a hidden pane cannot
  // take it.
  if (tab) showPane(grid, tab);
  field.focus();
}

async function saveGamif(grid: HTMLElement): Promise<void> {
  const misread = misreadField(grid);
  if (misread) {
    showField(grid, misread);
    return refuse("Введи число цифрами");
  }
  const config = collectGamif(grid);
  if (!config.ranks.length) return showHint("Нужен хотя бы один ранг", "bad");
  if (!config.levels.length) return showHint("Нужен хотя бы один уровень", "bad");
  // Taken before the request leaves. If the count is 4 here and one keystroke makes it 5, the
  // reply still brings the toast but does not repaint the form, so the typed text survives.
  const editsSent = edits;
  showHint("Сохраняю…");
  const outcome = await save.send({ path: CONFIG_PATH, body: config, proves: isConfig });
  if (isFailed(outcome)) refuse(outcome.message);
  if (outcome.kind !== "accepted") return;
  host.toast("Геймификация сохранена 🎮");
  if (edits !== editsSent) return;
  // Painted from the reply and not from the collected form, so the editor shows the record as the
  // server returned it.
  paintAnew(grid, editorHtml(parseGamifConfig(outcome.reply)));
  showHint("Сохранено ✓", "good");
}

function showPane(grid: HTMLElement, chosen: HTMLElement): void {
  // Tabs are compared as elements, panes by the name that they share with the chosen tab.
  for (const tab of grid.querySelectorAll("[data-gamif-editor-tab]")) {
    tab.setAttribute("aria-selected", String(tab === chosen));
  }
  for (const pane of grid.querySelectorAll<HTMLElement>("[data-gamif-editor-pane]")) {
    pane.hidden = pane.dataset.gamifEditorPane !== chosen.dataset.gamifEditorTab;
  }
}

function addRow(grid: HTMLElement, kind: string): void {
  // The kind is escaped, since a quote in it would break the selector.
  const list = grid.querySelector(`[data-gamif-rows="${CSS.escape(kind)}"]`);
  const blank = BLANK_ROWS.get(kind);
  if (!list || !blank) return;
  // Adding to the end of the list leaves the other rows and what was typed into them untouched; a
  // repaint would lose it.
  list.insertAdjacentHTML("beforeend", blank.markup);
  globalThis.TarkelIcons?.hydrate(list);
  // Emoji inputs are passed over, so the focus lands on the first other input. Its text is
  // selected for the person to type over.
  const fields = list.lastElementChild?.querySelectorAll<HTMLInputElement>('input:not([data-gamif-field="emoji"])');
  fields?.[0]?.focus();
  fields?.[0]?.select();
  // Inserting a row by script fires no input event, so the edit has to be counted by hand.
  noteEdit();
}

function deleteRow(button: HTMLElement): void {
  // Otherwise the focus would fall back to the top of the page.
  button.closest(".gamif-body")?.querySelector<HTMLElement>("[data-gamif-add]")?.focus({ preventScroll: true });
  button.closest("[data-gamif-row]")?.remove();
  noteEdit();
}

function showMemePreview(select: HTMLSelectElement): void {
  const preview = leaderboardMemes.pickerPreviewHtml(select.value);
  paintAnew(select.closest(".gamif-meme-slot")?.querySelector("[data-gamif-preview]"), preview);
}

function wireGamifForm(form: HTMLElement, grid: HTMLElement): void {
  if (wiredForms.has(form)) return;
  wiredForms.add(form);
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    // The save starts at once, as this does not queue it. The chain only gathers the promises, so
    // that setupGamifAdmin can wait for this save and the earlier ones together.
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

function parseRules(reply: Reply) {
  // Throwing keeps a reply that is no record from being painted as rules, and carries the server's
  // own words where it gave some.
  if (!isConfig(reply)) throw new Error(reply.error || "Ошибка");
  return { config: parseGamifConfig(reply), hasMemes: Boolean(reply.leaderboardMemes) };
}

function bind(next: Host): void {
  host = next;
  // Looked up at each use, so the grid need not be in the page when `bind` runs.
  const grid = () => document.getElementById("gamifGrid");
  save = createCommand(host, { keyField: false, failure: "Ошибка" });
  rules = createRead(host, {
    url: () => CONFIG_PATH,
    bare: true,
    parse: parseRules,
    paint(read) {
      // Without data there is only a skeleton in the grid, and submitting it must not be possible.
      document.getElementById("gamifSaveButton")?.toggleAttribute("disabled", !read);
      paintAnew(grid(), read ? editorHtml(read.config) : skeletonHtml(3));
      // The shared memes are replaced only if the raw reply had some; a reply without them leaves
      // the host's as they are.
      if (read?.hasMemes) host.state.leaderboardMemes = read.config.leaderboardMemes;
    },
    failure: "Ошибка",
    // The error state gets the whole setup as its retry, which repeats the check of rights and the
    // wait for saves.
    onStatus: ({ failure }) => failure && renderErrorState(grid(), failure.message, setupGamifAdmin),
  });
}

/** Runs when the tab is first opened in a visit, and starts from the server's record each time. */
async function setupGamifAdmin(): Promise<void> {
  const [block, form, grid] = ["gamifAdminBlock", "gamifForm", "gamifGrid"].map((id) => document.getElementById(id));
  if (!block || !form || !grid) return;
  const mayEdit = host.state.profile?.can_approve === true;
  block.toggleAttribute("hidden", !mayEdit);
  if (!mayEdit) return;

  wireGamifForm(form, grid);
  // Opening counts as an edit: a save sent before it then finds another number and leaves the
  // newly opened form alone.
  edits += 1;
  showHint("");
  // Cleared before the wait, so that the old rules are not kept as current while a slow save
  // finishes.
  rules.clear();
  await savesSettled;
  await rules.load();
}

export const gamificationAdmin = publish("TarkelGamificationAdmin", { bind, setupGamifAdmin });

declare global {
  var TarkelGamificationAdmin: typeof gamificationAdmin | undefined;
}
