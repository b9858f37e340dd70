// Who runs each city and what share of its net they get.
import type { Html } from "../../../contracts/html";
import type { RegionalBusinessRole, RegionalLeaderCity, RegionalLeaderPerson } from "../../../contracts/regional";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { cityDot } from "../../../lib/domain/city";
import { formatPhone } from "../../../lib/domain/phone";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { panelGridHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { percent } from "../format";

/**
 * Decided by the caller; the view only leaves out the buttons that are not allowed.
 */
interface TeamRights {
  managesTeams: boolean;
  givesTasks: boolean;
}

/**
 * Either role is enough. This is separate from isAdministrator, which picks the person named in
 * the city's header.
 */
const runsCity = ({ adminRole, workRole }: RegionalLeaderPerson) =>
  adminRole === "full_admin" || workRole === "full_admin";

function shareText({ pct, assigned }: RegionalBusinessRole, state: string): string {
  // The check for null comes first because Number(null) is 0, which would show a missing share as
  // a real zero.
  if (pct !== null && Number.isFinite(Number(pct))) return `${percent(pct, 3)} от чистой`;
  // Says that no share is assigned only when the roles are ready and this one is unassigned. In
  // any other state a missing share is called unconfirmed.
  return state !== "ready" || assigned ? "Доля не подтверждена" : "Доля не назначена";
}

/** «Регионал · 5% от чистой», a line for each role. */
function rolesHtml(person: RegionalLeaderPerson): Html[] {
  // Stands in for a person without business roles, so that each one has at least one line. Having
  // no share, it ends with one of the two texts for a missing share.
  const usual = { source: "", label: runsCity(person) ? "Администратор чатов" : "Команда города" };
  const roles = person.businessRoles.length ? person.businessRoles : [{ ...usual, pct: null, assigned: false }];
  return roles.map((role) => {
    // False for any other source, in which case the empty list below adds nothing to the line.
    const opening = role.source === "opening_admin_override" && ["открытие: админская доля"];
    const parts = [role.label || "Команда города", shareText(role, person.businessRolesState), ...(opening || [])];
    return html`<span class="region-role">${dotted(parts)}</span>`;
  });
}

function contactsHtml({ phone, telegram }: RegionalLeaderPerson): Html | string {
  const handle = telegram && (telegram.startsWith("@") ? telegram : `@${telegram}`);
  const known = [formatPhone(phone), handle].filter(Boolean).map(typed);
  return known.length ? dotted(known) : "Контакты не заполнены";
}

/**
 * These names must match what createTask reads: data-reg-task-city arrives there as
 * dataset.regTaskCity. The value of data-reg-create-task becomes the title of the task.
 */
function taskMarks({ city, cityTitle }: RegionalLeaderCity, { employeeId, fullName }: RegionalLeaderPerson) {
  return {
    "data-reg-create-task": `Задача · ${cityTitle}`,
    "data-reg-task-city": city,
    "data-reg-task-assignee-id": employeeId,
    "data-reg-task-assignee-name": fullName,
  };
}

function memberHtml(team: RegionalLeaderCity, person: RegionalLeaderPerson, { givesTasks }: TeamRights): Html {
  const { accountId, tgId, fullName, avatar, employeeId, isAdministrator } = person;
  // The prefix keeps the two kinds of number apart: account 42 gives "a:42", while a person known
  // only by tgId 42 gives "42".
  const key = accountId ? `a:${accountId}` : String(tgId);
  // The button needs an employee card as well as the right to give tasks. A person without a card
  // gets the unlinked sign whatever the rights are.
  const task = { label: `Поставить задачу: ${fullName}`, icon: "list-plus", kind: "quiet", isSmall: true } as const;
  return html`<li data-record data-key="${key}" data-reg-team-person="${key}">
    ${personHtml({
      name: fullName,
      photo: avatar,
      badge: isAdministrator && icon("shield-check", "tone-info"),
      note: html`${rolesHtml(person)}<span class="region-role">${contactsHtml(person)}</span>`,
    })}
    ${
      employeeId
        ? givesTasks && iconButtonHtml({ ...task, marks: taskMarks(team, person) })
        : html`<span class="region-unlinked" role="img" title="Нет карточки сотрудника" aria-label="Нет карточки сотрудника">${icon("unlink")}</span>`
    }
  </li>`;
}

function cityHtml(team: RegionalLeaderCity, rights: TeamRights): Html {
  const { city, cityId, cityTitle, items } = team;
  // The first person marked as administrator is named in the header and gets the task button
  // there.
  const administrator = items.find(({ isAdministrator }) => isAdministrator);
  // Decides only the wording of the manage button. It looks at the roles and not at the mark used
  // above, so the two can differ for the same city.
  const isRun = items.some(runsCity);
  const manage = {
    label: isRun ? "Изменить" : "Назначить администратора",
    icon: "user-cog",
    isSmall: true,
    marks: {
      "aria-label": `${isRun ? "Изменить администратора" : "Назначить администратора"} города ${cityTitle}`,
      "data-reg-manage-team": city,
      "data-reg-manage-team-id": cityId,
      "data-reg-manage-team-title": cityTitle,
    },
  };
  // Shown only when the administrator has an employee card, because the task is assigned by the
  // employee's id.
  const task = { label: "Задача администратору", icon: "list-plus", kind: "quiet", isSmall: true } as const;
  return html`<section class="panel region-team" data-key="${city}" data-reg-team-city="${city}">
    <header>
      <h3>${cityDot(city)}${typed(cityTitle)}</h3>
      <p class="note">${administrator ? html`<span>Администратор:</span> ${typed(administrator.fullName)}` : "Руководитель города не определён"}</p>
      <div class="toolbar">
        ${rights.managesTeams && buttonHtml(manage)}
        ${administrator?.employeeId && rights.givesTasks && buttonHtml({ ...task, marks: taskMarks(team, administrator) })}
      </div>
    </header>
    ${
      items.length
        ? html`<ul>${items.map((person) => memberHtml(team, person, rights))}</ul>`
        : html`<p class="note region-none">Руководитель не назначен.</p>`
    }
  </section>`;
}

/**
 * The cities keep the order in which they came. Without any, the heading stands over a grid with
 * no panels.
 */
export function teamHtml(teams: readonly RegionalLeaderCity[], rights: TeamRights): Html {
  return html`<header class="region-head folds">
      <span class="note">Руководители городов</span><h2 class="title">Команда региона</h2>
      <p class="note">Роли и доли по текущим назначениям города</p>
    </header>
    ${panelGridHtml(teams.map((team) => cityHtml(team, rights)))}`;
}
