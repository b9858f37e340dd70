/*
 * Shows a search field over a list of rows that can be ticked, for whatever items the caller's
 * page describes. Typing runs the page's search and a click hands the item to its toggle; both end
 * in a repaint. What is ticked belongs to the caller and is asked for again at each paint.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { errorMessage } from "../../../lib/parse";
import type { ChatView } from "../view/context";

/**
 * Keys must be unique within a result, because a click finds its item by key alone.
 */
interface PickerPage<Item> {
  title: string;
  placeholder: string;
  search(query: string): Promise<readonly Item[]>;
  keyOf(item: Item): string;
  label(item: Item): Html;
  isChosen(item: Item): boolean;
  toggle(item: Item): void;
}

/** A searchable list in the chat's dialog, in which several things are ticked. */
export function showPicker<Item>(view: ChatView, page: PickerPage<Item>): void {
  let items: readonly Item[] | undefined;
  let failure = "";
  let asked = 0;

  async function search(query: string): Promise<void> {
    asked++;
    // Each search takes a number, and an answer counts only if no later one has begun. If "а" is
    // search 2 and "ан" is search 3, a late answer to 2 is dropped, error or not.
    const own = asked;
    try {
      const found = await page.search(query);
      if (own !== asked) return;
      [items, failure] = [found, ""];
    } catch (error) {
      if (own !== asked) return;
      // The earlier items stay, but the failure hides them until a search succeeds.
      failure = errorMessage(error);
    }
    view.dialog.repaint();
  }

  function rowHtml(item: Item): Html {
    const isChosen = page.isChosen(item);
    const key = page.keyOf(item);
    return html`<button class="menu-item" type="button" data-key="${key}" data-pick="${key}" aria-pressed="${String(isChosen)}">${page.label(item)}${
      isChosen && html`<span class="menu-check">${icon("check")}</span>`
    }</button>`;
  }

  function listHtml(): Html {
    if (failure) return html`<p class="tone-bad">${failure}</p>`;
    if (!items) return html`<p class="note">Загружаю…</p>`;
    return items.length ? html`${items.map(rowHtml)}` : html`<p class="note">Ничего не найдено</p>`;
  }

  function pick(key: string): void {
    const item = items?.find((known) => page.keyOf(known) === key);
    if (item) page.toggle(item);
    view.dialog.repaint();
  }

  const dialog = view.dialog.show({
    title: page.title,
    content:
      () => html`<input class="input" type="search" placeholder="${page.placeholder}" aria-label="${page.placeholder}" data-pick-query>
      <div class="tq-picks">${listHtml()}</div>
      <div class="actions"><button class="btn btn-main" type="button" data-dialog-dismiss>Готово</button></div>`,
    actions: {
      click: { pick },
      input: { "pick-query": (_, { value }) => search(value) },
    },
  });
  dialog.querySelector("input")?.focus();
  void search("");
}
