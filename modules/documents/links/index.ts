// The company's public addresses over the drive. Whoever manages users keeps them; everybody can share them.
import type { CustomLink } from "../../../contracts/documents";
import { copyText } from "../../../lib/dom/clipboard";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { cityTitleByCode } from "../../../lib/domain/city";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { readStored, writeStored } from "../../../lib/storage";
import type { Drive, Part } from "../context";
import { awaitedPanelHtml, panelHtml } from "./panel";
import { changeOfToken, cityOfToken, isSameLink, parseLinks, quickLinkCurrentValue } from "./record";
import "./links.css";

const OPEN_KEY = "tq:qlinksOpen";
const PATH = "/api/quick-links";
const NARROW = "(max-width: 760px)";
const OFFLINE = "Сеть недоступна — не сохранено";

const LABELS: Readonly<Record<string, string>> = {
  site: "Ссылка сайта",
  app: "Ссылка приложения",
  tg: "Ссылка Telegram компании",
  vk: "Ссылка ВКонтакте компании",
};

/**
 * One read holds the links and one command writes them. Each change reads the record again before
 * it is sent, because a question may stand open for long while others write. The server's reply to
 * a write then becomes the new data.
 */
export function createQuickLinks({ host }: Drive): Part {
  const { docsQuickLinks } = findElements({ docsQuickLinks: "element" });
  const save = createCommand(host, {
    failure: "Не удалось сохранить ссылку",
    unanswered: "Сеть недоступна — ссылка не сохранена",
    keyField: false,
  });
  // Without them the drive works as well, so a failure says nothing.
  const links = createRead(host, {
    url: () => PATH,
    parse: parseLinks,
    paint,
    onStatus: paint,
    failure: "Ссылки недоступны",
  });

  // Lives only as long as this part, unlike the open state of the panel, which is stored.
  let showsAllCities = false;

  const mayEdit = () => host.state.profile?.can_manage_users === true;
  const cityTitle = (code: string) => cityTitleByCode(host.state.cities, code) || code;

  function isOpen(): boolean {
    // A stored "0" is a non-empty string, so a panel closed by hand stays closed on a wide screen
    // too. Only without a stored choice does the width decide.
    const stored = readStored(OPEN_KEY);
    return stored ? stored === "1" : !matchMedia(NARROW).matches;
  }

  // Data wins over status: once the links have been read, a later load or failure leaves the panel
  // standing. Without data there is a placeholder while loading, and otherwise nothing.
  function paint(): void {
    const { data, status } = links;
    const { cities } = host.state;
    const look = data && {
      links: data,
      cities,
      city: host.city.code(),
      isOpen: isOpen(),
      showsAllCities,
      mayEdit: mayEdit(),
    };
    const awaited = status.loading ? awaitedPanelHtml({ isOpen: isOpen(), mayEdit: mayEdit() }) : html``;
    patch(docsQuickLinks, look ? panelHtml(look) : awaited);
  }

  /** After a first read that failed, the panel comes with the screen's next paint. A refusal would only be repeated. */
  function paintWithScreen(): void {
    const { failure } = links.status;
    // Status 0 or 503 starts another load, while 403 does not. The read's own `onStatus` calls
    // plain `paint`; if it called this function, each failure would at once set off the next load.
    if (!links.data && failure && (failure.status === 0 || failure.status >= 500)) void links.load();
    paint();
  }

  /** `again` makes the change anew where a colleague was faster. */
  async function put(body: object, success: string, again?: () => Promise<void>): Promise<void> {
    const outcome = await save.send({ path: PATH, method: "PUT", body });
    // Only a caller that passed `again` gets a second go. Without it a conflict falls through to
    // the checks below like any other outcome.
    if (outcome.kind === "conflict" && again) return again();
    if (isFailed(outcome)) return host.toast(outcome.message, "error");
    if (outcome.kind !== "accepted") return;
    // The reply is parsed as a whole record and replaces the old data, so no further read is
    // needed after a write.
    links.amend(() => parseLinks(outcome.reply));
    host.toast(success, "success");
  }

  /** `own` has been typed over an address that a colleague has changed meanwhile, and this question shows theirs. */
  async function editQuickLink(token: string, own?: string): Promise<void> {
    if (!links.data) return;
    const city = cityOfToken(token);
    // What the person saw when the question opened. After the reload it tells whether somebody
    // else has changed the address meanwhile.
    const shown = quickLinkCurrentValue(links.data, token);
    const url = await host.prompt({
      title: city ? `${city.kind === "tg" ? "Telegram" : "ВКонтакте"} · ${cityTitle(city.code)}` : LABELS[token],
      label:
        own === undefined
          ? "Вставь ссылку (или очисти поле, чтобы удалить)"
          : `Коллега за это время сохранил: ${shown || "—"}. Оставить твою?`,
      placeholder: "https://t.me/+… · https://vk.com/…",
      value: own ?? shown,
      okText: "Сохранить",
    });
    // Null means that the question was cancelled. An empty string is an answer and deletes the
    // link.
    if (url === null) return;
    await links.reload();
    // The write goes on if the server still has the address that was shown, or has the typed one
    // already. Say A was shown and C typed: if the server now has B, the question comes again with
    // B in its text and C in the field. That round compares with B, so a further change asks once
    // more.
    if (![shown, url.trim()].includes(quickLinkCurrentValue(links.data, token)))
      return editQuickLink(token, url.trim());
    await put(changeOfToken(token, url.trim()), url.trim() ? "Ссылка сохранена" : "Ссылка удалена");
  }

  /** The list is written whole, so a colleague's additions are read first, and once more if one comes just then. */
  async function changeCustom(
    change: (list: CustomLink[]) => CustomLink[] | undefined,
    success: string,
    isRepeat = false,
  ): Promise<void> {
    // If the fresh read fails, nothing is sent: a whole list built on old data could wipe out a
    // colleague's entries.
    if (!(await links.reload()) || !links.data) return host.toast(OFFLINE, "error");
    const { custom } = links.data;
    // `change` gets a copy, because `custom` goes out untouched as `before`, the list on which
    // this change is based. Undefined from `change` means that the entry to be changed is no
    // longer there.
    const list = change([...custom]);
    if (!list) return host.toast("Эту ссылку уже изменили. Список обновлён — проверь его и повтори", "warn");
    // After a conflict the same change is applied to a newly read list. The repeat passes no
    // `again`, so two busy writers cannot keep it going endlessly.
    return put(
      { custom: list, before: { custom } },
      success,
      isRepeat ? undefined : () => changeCustom(change, success, true),
    );
  }

  async function addCustomLink(): Promise<void> {
    const title = "Новая ссылка";
    const placeholder = "Напр. Общий Google-диск";
    const label = await host.prompt({ title, label: "Название (что это)", placeholder, okText: "Далее" });
    if (label === null) return;
    const question = label.trim() ? `Ссылка для «${label.trim()}»` : "Ссылка";
    const url = await host.prompt({ title, label: question, placeholder: "https://…", okText: "Добавить" });
    // The name may stay empty, but without an address nothing is added.
    if (!url?.trim()) return;
    const added = { label: label.trim(), url: url.trim() };
    // After a lost reply it may be there already.
    await changeCustom((list) => [...list.filter((link) => !isSameLink(link, added)), added], "Ссылка добавлена");
  }

  async function editCustomLink(index: number): Promise<void> {
    // The index belongs to the list as painted now. The entry itself is remembered, since after
    // the reload the same index may point to another link.
    const edited = links.data?.custom[index];
    if (!edited) return;
    const title = "Ссылка";
    const label = await host.prompt({ title, label: "Название", value: edited.label, okText: "Далее" });
    if (label === null) return;
    const question = "Ссылка (очисти поле, чтобы удалить)";
    const url = await host.prompt({ title, label: question, value: edited.url, okText: "Сохранить" });
    if (url === null) return;
    // An emptied address gives an empty replacement, so the splice below only removes the entry,
    // whatever name was typed.
    const next = url.trim() ? [{ label: label.trim(), url: url.trim() }] : [];
    await changeCustom(
      (list) => {
        // Looked up by content in the fresh list. If a colleague has put a link in front, the
        // entry picked at 0 is found at 1. If they have changed or removed it, the answer is
        // undefined and nothing is written.
        const at = list.findIndex((link) => isSameLink(link, edited));
        return at < 0 ? undefined : list.toSpliced(at, 1, ...next);
      },
      next.length ? "Ссылка сохранена" : "Ссылка удалена",
    );
  }

  async function shareQuickLinks(code: string): Promise<void> {
    const { cities, site } = links.data ?? {};
    const { tg, vk } = cities?.[code] ?? {};
    const title = `Tarkel · ${cityTitle(code)}`;
    // Missing addresses leave falsy items, which the filter drops. A city without links still
    // gives its title, and the site's line if there is one.
    const lines = [title, tg && `Telegram: ${tg}`, vk && `ВКонтакте: ${vk}`, site && `Сайт: ${site}`];
    const text = lines.filter(Boolean).join("\n");
    try {
      await navigator.share({ title, text });
      return;
    } catch (error) {
      // Also where the platform has no share sheet.
      if (error instanceof Error && error.name === "AbortError") return;
    }
    if (await copyText(text)) host.toast("Ссылки скопированы — вставь в чат", "success");
    else host.toast("Не удалось скопировать ссылки", "error");
  }

  // The right to edit is asked at each click and not when the actions are bound, so it follows the
  // profile as it is at that moment.
  bindActions(host, docsQuickLinks, {
    click: {
      "qlinks-toggle"() {
        // Stores the opposite of what is seen now. On a wide screen with nothing stored, the first
        // click writes "0".
        writeStored(OPEN_KEY, isOpen() ? "0" : "1");
        paint();
      },
      "qlinks-cities"() {
        showsAllCities = !showsAllCities;
        paint();
      },
      "qlink-share": shareQuickLinks,
      "qlink-add": () => mayEdit() && addCustomLink(),
      "qlink-custom": (index) => mayEdit() && editCustomLink(Number(index)),
      "qlink-edit": (token) => mayEdit() && editQuickLink(token),
    },
  });

  // The screen's paint gets the variant that may load again; the plain `paint` serves the read and
  // the clicks.
  return { open: (visit) => links.load(visit), paint: paintWithScreen };
}
