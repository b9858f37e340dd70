/*
 * Turns the state of a team editor into markup, for one city's team or for the template's. It
 * keeps no state and changes nothing: teamEditorHtml takes a whole TeamView and draws the search,
 * what was found and a card for each member. The kind goes down to the cards, where it decides the
 * wording, the term and, through isFrozen, whether the roles can be edited. Data attributes on the
 * fields and buttons say which member and which action they stand for.
 */
import type { CityPerson } from "../../../contracts/cities";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { isFrozen, isPrincipal, isVkEdited, TELEGRAM_ROLES, type TeamKind, type TeamMember, VK_ROLES } from "./member";
import "./team.css";

/**
 * The flags are not exclusive by type. When both are set, teamEditorHtml shows the failure and not
 * the loading note, though the search stays disabled while isLoading is true.
 */
export interface TeamView {
  kind: TeamKind;
  members: readonly TeamMember[];
  isLoading: boolean;
  /** Why there are no members to show. */
  failure: string;
  /** Of the search. Nothing while its list is folded. */
  found: "searching" | { people: readonly CityPerson[] } | { failure: string } | undefined;
}

const named = (username: string, tgId: string) => dotted([username && `@${username}`, `TG ${tgId}`].filter(Boolean));

/**
 * The string has to be ruled out first, because "in" throws on a string. After the failure is
 * ruled out too, what is left must be a list of people, which may be empty.
 */
function foundHtml(found: NonNullable<TeamView["found"]>): Html {
  if (found === "searching") return html`<p class="note" role="status">Ищем в CRM</p>`;
  if ("failure" in found) return html`<p class="tone-bad" role="alert">${found.failure}</p>`;
  if (!found.people.length) return html`<p class="note">Подходящих людей не найдено</p>`;
  // Several VK profiles outrank a known one, so a person with both gets the warning badge. With
  // neither, the badge is false and none is asked for.
  return html`${found.people.map(({ tgId, username, fullName, avatar, vkConflict, vkId }) => {
    const badge = vkConflict ? chipHtml("Несколько VK", "warn") : vkId !== "" && chipHtml("VK");
    return html`<button class="menu-item" type="button" data-key="${tgId}" data-team-add="${tgId}">${personHtml({ name: fullName, photo: avatar, badge, note: named(username, tgId) })}</button>`;
  })}`;
}

/**
 * The first match wins. The principal is named as such even when also permanent, and a permanent
 * member's cities are not listed. An ordinary member with no cities falls through to the CRM
 * wording, because joining an empty list gives an empty string.
 */
function sourceText(member: TeamMember, kind: TeamKind): string {
  if (isPrincipal(member)) return "Обязательный · полный доступ";
  if (member.isPermanent) return kind === "template" ? "Во всех городах" : "Постоянная команда";
  return member.cities.join(", ") || "Подтверждён в CRM";
}

/**
 * Shared by the editable selects and the single fixed line, so both show the roles in the same
 * order. "as const" keeps the field names literal, which lets member[field] be typed.
 */
const ROLE_FIELDS = [
  ["adminRole", "Админ-чат", TELEGRAM_ROLES],
  ["workRole", "Рабочий чат", TELEGRAM_ROLES],
  ["vkRole", "VK", VK_ROLES],
] as const;

function rolesHtml(member: TeamMember): Html {
  // The options come from the role table, and the one whose key equals the member's value is
  // marked. A role missing from the table would leave none marked, and the browser would then show
  // the first.
  return html`${ROLE_FIELDS.map(([field, label, roles]) => {
    const options = Object.entries(roles).map(
      ([role, name]) =>
        html`<option value="${role}"${marksHtml({ selected: role === member[field] })}>${name}</option>`,
    );
    return html`<label class="field"><span class="field-label">${label}</span><select class="input" data-team-field="${field}">${options}</select></label>`;
  })}`;
}

/** Whoever cannot be changed here takes one line, not five locked fields. */
function fixedRolesHtml(member: TeamMember): Html {
  // In a spread the later table wins where keys meet. Setting member last brings back the Telegram
  // word, which then serves for all three fields.
  const roles: Readonly<Record<string, string>> = { ...TELEGRAM_ROLES, ...VK_ROLES, member: TELEGRAM_ROLES.member };
  return html`<p class="note">${dotted(ROLE_FIELDS.map(([field, label]) => html`${label}: ${roles[member[field]]}`))}</p>`;
}

/**
 * The order is the rule: a running check hides the rest, and an edited address comes before a
 * conflict. Somebody with several VK profiles who has just typed one is therefore told to press
 * the check, not to name a profile again. The second value colours the note as a warning.
 */
function vkStatus(member: TeamMember): readonly [text: string, needsAttention: boolean] {
  if (member.isCheckingVk) return ["Проверяем профиль…", false];
  if (isVkEdited(member)) return ["Нажмите проверить", true];
  if (member.vkConflict) return ["В CRM несколько VK — укажите нужный", true];
  return [member.vkId ? `VK ID ${member.vkId}` : "Профиль VK не привязан", false];
}

function vkHtml(member: TeamMember): Html {
  const [status, needsAttention] = vkStatus(member);
  // Disabled while a check runs, so that a second one cannot be started from the same button.
  const check = iconButtonHtml({
    label: "Проверить профиль VK",
    icon: "scan-line",
    kind: "quiet",
    marks: { "data-team-resolve": true, disabled: member.isCheckingVk },
  });
  return html`<div class="field"><span class="field-label">Профиль VK</span>
    <span class="input-wrap"><input class="input" value="${member.vkValue}" placeholder="Ссылка или @username" aria-label="Профиль VK" autocomplete="off" data-team-field="vkValue">${check}</span>
    <span class="${classes("note", needsAttention && "tone-warn")}" role="status">${status}</span></div>`;
}

function termHtml({ expiresOn }: TeamMember, kind: TeamKind): Html {
  // Members of the template have no end date, so they get plain text and no field that could be
  // read back.
  if (kind === "template") {
    return html`<div class="field"><span class="field-label">Срок</span><span>Постоянно</span></div>`;
  }
  return html`<label class="field"><span class="field-label">Срок доступа</span><input class="input" type="date" value="${expiresOn}" data-team-field="expiresOn"><span class="note">Пусто — бессрочно</span></label>`;
}

function memberHtml(member: TeamMember, kind: TeamKind): Html {
  const { tgId, username, fullName, avatar } = member;
  // Decides both the end of the header and the body below. A frozen member gets a lock and one
  // line of roles, with no field or remove button in the card.
  const isFixed = isFrozen(member, kind);
  const end = isFixed
    ? html`<span class="push" title="Обязательный участник">${icon("lock")}</span>`
    : iconButtonHtml({
        label: "Убрать из команды",
        icon: "trash-2",
        kind: "quiet",
        marks: { "data-team-remove": true, "data-requires-write": true },
      });
  // The Telegram ID is the key of the row as well as its address, so it must be unique within the
  // list.
  return html`<li class="panel team-member" data-record data-key="${tgId}" data-team-tg-id="${tgId}">
    <header class="toolbar">${personHtml({ name: fullName, photo: avatar, badge: chipHtml(sourceText(member, kind)), note: named(username, tgId) })}${end}</header>
    ${isFixed ? fixedRolesHtml(member) : html`<div class="team-fields">${rolesHtml(member)}${vkHtml(member)}${termHtml(member, kind)}</div>`}
  </li>`;
}

export function teamEditorHtml({ kind, members, isLoading, failure, found }: TeamView): Html {
  const isTemplate = kind === "template";
  // In a city the permanent members don't count: a list with one permanent member still says that
  // there are no additional people, below that member's card. In the template the same member
  // counts, and the note is not shown.
  const isEmpty = !members.some(({ isPermanent }) => isTemplate || !isPermanent);
  // A failure takes the place of the list and offers a retry. The search above and the hint below
  // are drawn in each of the three states.
  return html`<div class="member-search">
      <input class="input" type="search" placeholder="${isTemplate ? "Добавить человека из CRM" : "Имя, @username или Telegram ID"}" aria-label="Найти человека" autocomplete="off" autofocus data-team-search${marksHtml({ disabled: isLoading })}>
      ${found && html`<div class="menu" data-key="found">${foundHtml(found)}</div>`}
    </div>
    ${
      failure
        ? emptyHtml({
            icon: "cloud-off",
            title: failure,
            action: buttonHtml({ label: "Повторить", marks: { "data-team-retry": true } }),
          })
        : isLoading
          ? html`<p class="note" role="status" data-key="loading">Загружаем команду</p>`
          : html`<ul class="team-members" data-key="members">${members.map((member) => memberHtml(member, kind))}</ul>
          ${isEmpty && html`<p class="note" data-key="empty">${isTemplate ? "В постоянной команде никого нет." : "Дополнительных участников пока нет."}</p>`}`
    }
    <p class="note" data-key="hint">Участник админ-чата получает доступ к данным города в CRM. Приглашение в VK может потребовать перехода по ссылке.</p>`;
}
