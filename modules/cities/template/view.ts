/*
 * Draws the template's bots, chats and alert time as form fields, and reads the same fields back
 * into the shape that is saved. Between the two the page itself holds the values; nothing is kept
 * here. The field names and data attributes written by the drawing functions are what readBots and
 * readTemplateParts search for, so the two sides must change together. People are not part of it.
 */
import type { CityProvisionTemplate, CityTemplateTopic } from "../../../contracts/cities";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { TELEGRAM_ROLES } from "../team/member";

/** Stands for the city's name in a title. */
const CITY_MARK = "{city}";

/** With a key of its own, so that a row keeps its fields when another goes. */
export type Bot = CityProvisionTemplate["bots"][number] & { key: number };

/**
 * The label wraps the input, so the two are tied together without an id.
 */
const fieldHtml = (label: string, input: Html) =>
  html`<label class="field"><span class="field-label">${label}</span>${input}</label>`;

/**
 * isNumber changes the keyboard that a phone offers and nothing else. The value stays text, so a
 * long ID is not rounded as a number could be.
 */
function textHtml(name: string, value: string, placeholder = "", isNumber = false): Html {
  return html`<input class="input" name="${name}" value="${value}" placeholder="${placeholder}"${isNumber && html` inputmode="numeric"`}>`;
}

/** A bot's fields have no names: the list meets a colleague's as a whole. */
function botTextHtml(name: string, value: string, placeholder: string, isNumber = false): Html {
  // The name goes into data-bot-field, which fieldIn also looks for.
  return html`<input class="input" data-bot-field="${name}" value="${value}" placeholder="${placeholder}"${isNumber && html` inputmode="numeric"`}>`;
}

/**
 * The select carries the same attribute as the text fields, so textIn reads the chosen role like
 * typed text.
 */
function roleHtml(name: string, chosen: string): Html {
  const options = Object.entries(TELEGRAM_ROLES).map(
    ([role, label]) => html`<option value="${role}"${marksHtml({ selected: role === chosen })}>${label}</option>`,
  );
  return html`<select class="input" data-bot-field="${name}">${options}</select>`;
}

function botHtml({ key, username, tgId, adminRole, workRole, enabled }: Bot): Html {
  // The key is written three times: for patching the list, for readBots to recover it, and on the
  // remove button to say which row goes.
  return html`<li class="template-row" data-key="${key}" data-template-bot="${key}">
    ${fieldHtml("Username", botTextHtml("username", username, "TarkelBot"))}
    ${fieldHtml("Telegram ID", botTextHtml("tgId", tgId, "123456789", true))}
    ${fieldHtml("Админ-чат", roleHtml("adminRole", adminRole))}${fieldHtml("Рабочий чат", roleHtml("workRole", workRole))}
    <div class="toolbar"><label class="choice"><input class="switch" type="checkbox" data-bot-field="enabled"${marksHtml({ checked: enabled })}>Включён</label>
      ${iconButtonHtml({ label: "Убрать бота", icon: "trash-2", kind: "quiet", marks: { "data-remove-template-bot": key } })}</div>
  </li>`;
}

function topicHtml(kind: "admin" | "work", { role, title, aliases, iconEmojiId = "" }: CityTemplateTopic): Html {
  // With kind admin and role summaries the title field is admin.summaries.title. The kind in front
  // keeps names apart when both chats have a topic of the same role.
  const own = `${kind}.${role}`;
  return html`<li class="template-row" data-key="${role}" data-chat-kind="${kind}" data-topic-role="${role}">
    ${fieldHtml(`Тема «${role}»`, textHtml(`${own}.title`, title, "Название темы"))}
    ${fieldHtml("Псевдонимы темы", textHtml(`${own}.aliases`, aliases.join(", "), "Старые названия через запятую"))}
    ${fieldHtml("Значок темы", textHtml(`${own}.iconEmojiId`, iconEmojiId, "Emoji ID", true))}
  </li>`;
}

/**
 * "own" is the one field that the two chats do not share. The chat's title must stay ahead of the
 * topics: readTemplateParts takes the first field whose name ends in .title, and
 * admin.summaries.title ends so too.
 */
function chatHtml(kind: "admin" | "work", title: string, own: Html, topics: readonly CityTemplateTopic[]): Html {
  return html`<section class="stack template-chat" data-key="${kind}" data-chat="${kind}">
    <h4>${kind === "admin" ? "Админ-чат" : "Рабочий чат"}</h4>
    <div class="template-row" data-chat-head>${fieldHtml("Название", textHtml(`${kind}.title`, title))}${own}</div>
    <ul class="template-rows">${topics.map((topic) => topicHtml(kind, topic))}</ul>
  </section>`;
}

/**
 * Also called by itself when bots are added or removed, so it returns the content of the container
 * and not the container.
 */
export function botsHtml(bots: readonly Bot[]): Html {
  return bots.length
    ? html`<ul class="template-rows">${bots.map(botHtml)}</ul>`
    : html`<p class="note">Ботов пока нет</p>`;
}

/**
 * The bots come apart from the template because they need row keys, which the template's own list
 * does not have.
 */
export function templatePartsHtml({ alertMinutes, chats }: CityProvisionTemplate, bots: readonly Bot[]): Html {
  const { admin, work } = chats;
  const general = fieldHtml("Главная тема", textHtml("admin.generalTitle", admin.generalTitle));
  const hidden = html`<label class="choice"><input class="switch" type="checkbox" name="work.hideGeneral"${marksHtml({ checked: work.hideGeneral })}>Скрывать General</label>`;
  // The data-template-bots wrapper stays in place while the list inside it is replaced. The
  // wrapper around the chats holds the two data-chat sections that are searched at reading.
  return html`${panelHtml({
    title: "Боты и права",
    note: buttonHtml({ label: "Бот", icon: "plus", isSmall: true, marks: { "data-template-add-bot": true } }),
    body: html`<div data-template-bots>${botsHtml(bots)}</div>`,
  })}${panelHtml({
    title: "Чаты и темы",
    note: html`${CITY_MARK} — название города`,
    body: html`<div class="template-chats">${chatHtml("admin", admin.title, general, admin.topics)}${chatHtml("work", work.title, hidden, work.topics)}</div>`,
  })}${panelHtml({
    title: "Контроль",
    body: html`<label class="field template-alert"><span class="field-label">Алерт, если этап не меняется</span><span class="input-wrap"><input class="input" name="alertMinutes" type="number" min="10" max="240" step="5" value="${alertMinutes}"><span class="input-unit">мин</span></span></label>`,
  })}`;
}

/**
 * Matches a full name such as alertMinutes, the end of a dotted one such as .aliases, or a bot's
 * field. The first match in page order is returned, so the row passed in has to be narrow enough.
 * Selects are found as well, although the type says input.
 */
const fieldIn = (row: ParentNode, name: string) =>
  row.querySelector<HTMLInputElement>(`[name=${name}], [name$=".${name}"], [data-bot-field=${name}]`);
/**
 * A missing field reads as an empty string, the same as a blank one.
 */
const textIn = (row: ParentNode, name: string) => (fieldIn(row, name)?.value ?? "").trim();
/**
 * A missing switch counts as off.
 */
const isOn = (row: ParentNode, name: string) => fieldIn(row, name)?.checked === true;

export function readBots(root: HTMLElement): Bot[] {
  // Follows the order of the page and keeps rows that are still blank, so adding or removing one
  // bot does not lose another that is half filled. The roles are cast without a check; they come
  // from the options that roleHtml wrote.
  return [...root.querySelectorAll<HTMLElement>("[data-template-bot]")].map((row) => ({
    key: Number(row.dataset.templateBot),
    username: textIn(row, "username").replace(/^@+/, ""),
    tgId: textIn(row, "tgId"),
    adminRole: textIn(row, "adminRole") as Bot["adminRole"],
    workRole: textIn(row, "workRole") as Bot["workRole"],
    enabled: isOn(row, "enabled"),
  }));
}

function readTopic(row: HTMLElement): CityTemplateTopic {
  const iconEmojiId = textIn(row, "iconEmojiId");
  // "Отчёты, , Итоги," splits into four pieces. After trimming, the two blank ones are filtered
  // out and Отчёты and Итоги remain.
  const aliases = textIn(row, "aliases").split(",");
  // Spreading an empty string adds nothing, so a topic without an icon has no iconEmojiId property
  // at all. The role is taken from the row, since it has no field to edit.
  return {
    role: row.dataset.topicRole ?? "",
    title: textIn(row, "title"),
    aliases: aliases.map((alias) => alias.trim()).filter(Boolean),
    ...(iconEmojiId && { iconEmojiId }),
  };
}

/** Everything in the dialog but the people. */
export function readTemplateParts(root: HTMLElement): Pick<CityProvisionTemplate, "alertMinutes" | "bots" | "chats"> {
  // Fields are searched within one chat's section, because both chats have a title and a bare
  // search from the root would find the admin one for either.
  const chat = (kind: string) => root.querySelector<HTMLElement>(`[data-chat=${kind}]`) ?? root;
  const topics = (kind: string) =>
    [...chat(kind).querySelectorAll<HTMLElement>("[data-topic-role]")].map((row) => readTopic(row));
  const [admin, work] = [chat("admin"), chat("work")];
  // An alert time that is blank, zero or not a number becomes 30, while 45 stays 45. The field's
  // limits of 10 and 240 are not applied here. The row keys are dropped from the bots because they
  // mean nothing outside the page.
  return {
    alertMinutes: Number(textIn(root, "alertMinutes")) || 30,
    bots: readBots(root).map(({ key, ...bot }) => bot),
    chats: {
      admin: { title: textIn(admin, "title"), generalTitle: textIn(admin, "generalTitle"), topics: topics("admin") },
      work: { title: textIn(work, "title"), hideGeneral: isOn(work, "hideGeneral"), topics: topics("work") },
    },
  };
}
