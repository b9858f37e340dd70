// The settings' tab «Интеграции», for those who manage users: each city's chats and the keys for other programs.
import type { ApiToken, ApiTokensReply } from "../../contracts/api-tokens";
import type { Html } from "../../contracts/html";
import type { CityChats, CityChatsReply } from "../../contracts/rates";
import { defineEntry } from "../../lib/define-entry";
import { copyText } from "../../lib/dom/clipboard";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { cityDot } from "../../lib/domain/city";
import { fmtLeadDate } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { asRecords, asText, withTextIds } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { createForm } from "../../lib/screen/form";
import { buttonHtml } from "../../lib/screen/look/controls";
import { report } from "../../lib/screen/outcome";
import { createRead } from "../../lib/screen/read";
import "./rows.css";

declare global {
  interface Globals {
    /** Shows the tab to those who may use it, and reads its lists. The settings' page must be there. */
    setupTokensAdmin(): Promise<unknown>;
    /** After a city's chats were changed. */
    refreshCityChats(): Promise<boolean> | undefined;
  }
}

const TOKENS = "/api/admin/tokens";

function chatHtml(label: string, chat: string, title: string): Html {
  // Blank parts are dropped, and the chat counts as unlinked only when both are blank. A chat "42"
  // without a title still shows as «42».
  const known = [title, chat].filter(Boolean).map(typed);
  return html`<span class="note">${dotted([label, ...(known.length ? known : ["не привязан"])])}</span>`;
}

/**
 * The city's code serves as the row's key and as the button's mark, from which the edit action
 * gets it back.
 */
function chatsRowHtml({ key, title, adminChat, workChat, adminTitle, workTitle }: CityChats): Html {
  return html`<li class="kept-row" data-record data-key="${key}">
    <span class="kept-text">
      <b data-i18n-skip>${cityDot(key)} ${title}</b>
      ${chatHtml("Админ-чат", adminChat, adminTitle)}
      ${chatHtml("Рабочий чат", workChat, workTitle)}
    </span>
    ${buttonHtml({ label: "Изменить", isSmall: true, marks: { "data-chats-edit": key, "data-requires-write": true, "aria-label": `Изменить чаты: ${title}` } })}
  </li>`;
}

/**
 * A row knows a key by its ending alone, for example «…x7Qa»; the full secret is not part of what
 * is listed.
 */
function tokenRowHtml({ id, name, ending, createdAt, createdBy }: ApiToken): Html {
  return html`<li class="kept-row" data-record data-key="${id}">
    <span class="kept-text">
      <b data-i18n-skip>${name}</b>
      <span class="note">${dotted([typed(`…${ending}`), fmtLeadDate(createdAt), typed(createdBy)])}</span>
    </span>
    ${buttonHtml({ label: "Отозвать", isSmall: true, marks: { "data-token-revoke": id, "data-requires-write": "" } })}
  </li>`;
}

/**
 * An empty list gets a sentence in place of an empty ul. Callers leave this out while they have no
 * data at all, so «пока нет» is not claimed before the rows are known.
 */
const rowsHtml = (rows: readonly Html[], empty: string) =>
  rows.length ? html`<ul class="list kept-rows">${rows}</ul>` : html`<p class="kept-row kept-rows note">${empty}</p>`;

export default defineEntry({
  offersQuietly: ["setupTokensAdmin"],
  ifLoaded: ["refreshCityChats"],
  // The chats and the keys are read separately and share only the permission check, so one list
  // can be reloaded without touching the other.
  mount(host) {
    const elements = findElements({
      cityChatsNotice: "element",
      cityChatsList: "element",
      tokenCreateForm: "form",
      apiTokenSecret: "element",
      apiTokensNotice: "element",
      apiTokensList: "element",
    });
    // Compared with true itself, so a missing profile or a missing flag counts as no permission,
    // and both reads then get no address.
    const isAllowed = () => host.state.profile?.can_manage_users === true;
    const chats = createRead(host, {
      url: () => (isAllowed() ? "/api/admin/tg-chats?titles=1" : undefined),
      parse: ({ cities }) => asRecords(cities) as unknown as CityChatsReply["cities"],
      // Undefined paints nothing, while an empty array is truthy and reaches the sentence for no
      // cities.
      paint: (cities) =>
        patch(elements.cityChatsList, html`${cities && rowsHtml(cities.map(chatsRowHtml), "Городов пока нет.")}`),
      notice: () => elements.cityChatsNotice,
      skeletonLines: 4,
      failure: "Не удалось загрузить чаты",
    });
    const tokens = createRead(host, {
      url: () => (isAllowed() ? TOKENS : undefined),
      // Ids become text so that the revoke handler can match them with === against the id from the
      // button's mark.
      parse: ({ items }) => withTextIds(asRecords(items)) as unknown as ApiTokensReply["items"],
      paint: (items) =>
        patch(elements.apiTokensList, html`${items && rowsHtml(items.map(tokenRowHtml), "Ключей пока нет.")}`),
      notice: () => elements.apiTokensNotice,
      skeletonLines: 2,
      failure: "Не удалось загрузить ключи",
    });

    /** Nowhere but in the markup, and only until it is put away. */
    function showSecret(secret = ""): void {
      // Called without a secret, this empties the box, which is how «Готово», a revoke, a change
      // of account and a new setup all put the key away.
      patch(
        elements.apiTokenSecret,
        html`${
          secret &&
          html`<div class="kept-secret">
            <b>Сохрани ключ сейчас: больше он не покажется</b>
            <code data-i18n-skip>${secret}</code>
            <div class="toolbar">
              ${buttonHtml({ label: "Скопировать", icon: "copy", isSmall: true, marks: { "data-token-copy": "" } })}
              ${buttonHtml({ label: "Готово", kind: "quiet", isSmall: true, marks: { "data-token-hide": "" } })}
            </div>
          </div>`
        }`,
      );
    }

    const create = createCommand(host, { failure: "Не удалось создать ключ" });
    const revoke = createCommand(host, { failure: "Не удалось отозвать ключ" });
    const form = createForm(host, elements.tokenCreateForm, {
      // A blank name stops the form with this message before anything is sent.
      read: (fields) => ({ name: fields.text("name", "Назови, для чего этот ключ") }),
      send: (body) => create.send({ path: TOKENS, body, about: "new" }),
      success: "Ключ создан",
      async done(outcome) {
        // Only an accepted outcome carries a reply with a secret; after any other the typed name
        // stays in the form.
        if (outcome.kind !== "accepted") return;
        elements.tokenCreateForm.reset();
        form.begin();
        // Shown before the list is read again, because the secret comes with this one reply: a
        // slow or failed reload must not keep it from the user.
        showSecret(asText(outcome.reply.secret));
        await tokens.reload();
      },
    });

    bindActions(host, elements.cityChatsList, {
      click: {
        "chats-edit"(code) {
          // Looked up for the title that the city's settings need. A code that is not in the
          // loaded data opens nothing.
          const city = chats.data?.find(({ key }) => key === code);
          return city && globals.openCitySettings({ code, title: city.title }, "chats");
        },
      },
    });
    bindActions(host, elements.apiTokenSecret, {
      click: {
        async "token-copy"() {
          // Read back from the markup, since no variable keeps the secret after it is painted.
          const secret = elements.apiTokenSecret.querySelector("code")?.textContent ?? "";
          // When copying fails the box stays as it is, so the key can still be selected by hand,
          // as the message asks.
          if (await copyText(secret)) host.toast("Ключ скопирован", "success");
          else host.toast("Не удалось скопировать: выдели ключ и скопируй сам", "error");
        },
        "token-hide": () => showSecret(),
      },
    });
    bindActions(host, elements.apiTokensList, {
      click: {
        async "token-revoke"(id, control) {
          // Fetched before the question, so that the user sees which key is about to stop working.
          const name = tokens.data?.find((token) => token.id === id)?.name;
          if (!(await host.confirm(`Отозвать ключ «${name}»? Программа с ним сразу потеряет доступ.`))) return;
          const outcome = await revoke.send({ path: `${TOKENS}/${encodeURIComponent(id)}/revoke`, control });
          // The box does not record which key its secret belongs to, so it is emptied after a
          // revoke of any key and whatever the outcome.
          showSecret();
          // Also read after a failure, because a request whose answer was lost may have revoked
          // the key. The report follows once the rows are up to date.
          await tokens.reload();
          report(host, outcome, "Ключ отозван");
        },
      },
    });
    // Another person may be about to use this page.
    window.addEventListener("tarkel:account-changing", () => showSecret(), { signal: host.signal });

    return {
      async setupTokensAdmin() {
        // Comes before the reads, so a secret left from earlier is gone at once and not only when
        // the lists arrive.
        showSecret();
        await Promise.all([chats.load(), tokens.load()]);
      },
      // Reads the chats alone; the keys and a secret on screen are left as they are.
      refreshCityChats: () => chats.reload(),
    };
  },
});
