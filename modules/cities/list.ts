// A city as one card: who and what it is, its shares, its office and whoever has access to it.

import type { AdminCity, CityManager } from "../../contracts/cities";
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { type Marks, marksHtml } from "../../lib/dom/marks";
import { rowName } from "../../lib/dom/row-name";
import { usualSum } from "../../lib/domain/usual-money";
import { iconButtonHtml } from "../../lib/screen/look/controls";
import { personHtml } from "../../lib/screen/look/person";
import { toneClass } from "../../lib/screen/look/tone";
import { currencySign, moneyText } from "../../lib/screen/money-field";
import { cityCreateIssueHelp } from "./progress";
import type { CityRights } from "./rights";
import "./cities.css";

/**
 * The type demands a label for each known role. `managersHtml` still has a general word for a role
 * that arrives without one.
 */
const ROLES: Record<CityManager["role"], string> = {
  regional: "Регионал",
  full_admin: "Руководитель сети",
  viewer: "Только просмотр",
  city_lead: "Руководитель города",
};

/**
 * Rounds to one decimal of a percent: 0.125 gives "12.5" and 0.3333 gives "33.3". Multiplying by
 * 1000 before rounding keeps that decimal.
 */
const percent = (share: number) => String(Math.round(share * 1000) / 10);

/**
 * The words of the chip. An empty string means that there is nothing to tell, and `provisionChip`
 * then draws no chip.
 */
function provisionText({ provision, automation }: AdminCity): string {
  const { ready, status, queuePosition } = provision;
  if (ready) {
    // Only the first nine stages count. Two ready ones of three read "2/3", and a city without
    // stages reads "0/9".
    const stages = automation.stages.slice(0, 9);
    return `готово ${stages.filter((stage) => stage.status === "ready").length}/${stages.length || 9}`;
  }
  const known: Partial<Record<typeof status, string>> = {
    server_pending: "ожидает серверной очереди",
    archived: "архивировано",
    waiting_vk: "Telegram готов · ждём VK",
    retry_wait: "пауза · повторим автоматически",
    paused: "нужно восстановить подключение",
    error: "ошибка автоматизации",
    not_queued: "",
  };
  // `??` and not `||`, because the empty text of `not_queued` has to survive. A status missing
  // from the table falls through to the queue: position 3 is shown as "№3", while 0 and 1 mean
  // that work is under way.
  return known[status] ?? (queuePosition > 1 ? `в очереди · №${queuePosition}` : "создаём чаты и подключения");
}

function provisionChip(city: AdminCity): Html | false {
  const text = provisionText(city);
  const { ready, status } = city.provision;
  // Being ready outranks the status, so a ready city is shown as good even if its status still
  // says `error`.
  const tone = ready
    ? "good"
    : status === "error" || status === "paused"
      ? "bad"
      : status === "archived"
        ? "muted"
        : "info";
  return (
    text !== "" &&
    html`<button class="chip ${toneClass(tone)} city-provision" type="button" title="Открыть паспорт автоматизации" data-action="automation">${text}</button>`
  );
}

interface Share {
  id: string;
  label: string;
  /**
   * One or more class names. The change handlers find the field by them, so renaming one here
   * means renaming it there.
   */
  input: string;
  /**
   * Percent as text. It is filled even while the share is off, so that switching it on has a
   * number to start from.
   */
  value: string;
  isOff: boolean;
  /**
   * Class of the switch. A share without it, such as the administrators', gets a plain label and
   * cannot be switched off.
   */
  toggle?: string;
  /** The reader is paid by it. */
  isOwn: boolean;
  note?: string;
}

/**
 * Two locks meet here: `isShut` closes the shares of the whole city, `isOwn` only the one that
 * pays the reader. A share that is off disables its percent field but not its switch, or nobody
 * could turn it on again.
 */
function shareHtml({ id, label, input, value, isOff, toggle, isOwn, note }: Share, isShut: boolean): Html {
  const isLocked = isShut || isOwn;
  // The reason for the reader's own lock takes the place of any other note.
  const said = isOwn ? "Это твоя доля: её меняет главный администратор" : note;
  return html`<div class="city-share">
    ${
      toggle
        ? html`<label class="choice">${label}<input class="switch ${toggle}" type="checkbox" data-id="${id}"${marksHtml({ checked: !isOff, disabled: isLocked })}></label>`
        : html`<span class="field-label">${label}</span>`
    }
    ${said && html`<span class="note">${said}</span>`}
    <span class="city-percent"><input class="input ${input}" type="text" inputmode="decimal" maxlength="10" autocomplete="off" value="${value}" data-id="${id}" aria-label="${`Доля, %: ${label}`}"${marksHtml({ disabled: isLocked || isOff })}><span class="note">%</span></span>
  </div>`;
}

/**
 * Usernames differ only in case when they are the same person's. Two empty ones are not the same,
 * so an account without a username is never taken for an unnamed shareholder.
 */
export const isSameLogin = (one: string, other: string) => one !== "" && one.toLowerCase() === other.toLowerCase();

/** To get a city's share opens nothing: whoever is named may still have no access to the city, or no account at all. */
const holdersWithoutAccess = ({ managers, regional_tg, regional_director_tg }: AdminCity): string[] =>
  [...new Set([regional_tg, regional_director_tg])].filter(
    (name) => name && !managers.some(({ username }) => isSameLogin(username, name)),
  );

function nameHtml(
  city: AdminCity,
  name: string,
  isKnown: boolean,
  input: string,
  label: string,
  isLocked: boolean,
): Html {
  const { id } = city;
  // A person who never signed in is reported first, since a missing account explains the missing
  // access too. For an empty name the result is computed but not shown.
  const [tone, standing] = !isKnown
    ? ["warn", "! не входил"]
    : holdersWithoutAccess(city).includes(name)
      ? ["warn", "! нет доступа"]
      : ["good", "✓ найден"];
  // The `@` is added only for display, and the change handler strips it again. An empty name stays
  // empty, so the placeholder can show.
  return html`<label class="field city-person"><span class="field-label">${label}${
    name && html` <span class="tone-${tone}">${standing}</span>`
  }</span><input class="input ${input}" value="${name && `@${name}`}" placeholder="@username" autocomplete="off" data-id="${id}"${marksHtml({ disabled: isLocked })}></label>`;
}

/** Who gets a share can still be named in an archived city, where closed days may wait for somebody. */
function sharesHtml(city: AdminCity, isLocked: boolean, mayName: boolean): Html {
  const { id, admin_eff, regional_eff, regional_director_eff, own_shares } = city;
  // `||` turns a share of 0 into the usual 15% for display, while `isOff` keeps the truth. When
  // the switch is turned on, its handler reads this field, so 15 is what gets sent.
  const regional = {
    id,
    label: "Регионал",
    toggle: "city-regional-on",
    input: "city-regional-input",
    value: percent(regional_eff || 0.15),
    isOff: !regional_eff,
    isOwn: own_shares.includes("regional_pct"),
  };
  const director = {
    id,
    label: "Рег дир",
    toggle: "city-regional-director-on",
    input: "city-regional-input city-regional-director-input",
    value: percent(regional_director_eff || 0.05),
    isOff: !regional_director_eff,
    isOwn: own_shares.includes("regional_director_pct"),
  };
  // `??` here, unlike the two above: an administrators' share of 0 is shown as 0, and only a
  // missing one becomes 35%. The note depends on `admin_pct`, the city's own share, while the
  // field shows `admin_eff`, the one in force.
  const admin = {
    id,
    label: "Админ",
    input: "city-admin-input",
    value: percent(admin_eff ?? 0.35),
    isOff: false,
    isOwn: own_shares.includes("admin_pct"),
    note: city.admin_pct === 0 ? "Общая для сети: своей доли у города нет" : undefined,
  };
  // The director's username can be edited only while there is a share, which matches the fields
  // that the toggle's handler enables and disables. The regional's username has no such condition.
  const isWithoutDirector = !mayName || !regional_director_eff;
  return html`<div class="city-fields">
    ${shareHtml(admin, isLocked)}${shareHtml(regional, isLocked)}
    ${nameHtml(city, city.regional_tg, city.regional_tg_resolved, "city-regional-tg", "Регионал ТГ", !mayName)}
    ${shareHtml(director, isLocked)}
    ${nameHtml(city, city.regional_director_tg, city.regional_director_tg_resolved, "city-regional-director-tg", "Рег дир ТГ", isWithoutDirector)}
  </div>`;
}

function rentHtml(city: AdminCity, isLocked: boolean): Html {
  const { id, rent_enabled, rent_day, rent_amount, rent_address, rent_deposit } = city;
  const currency = city.currency_code ?? "RUB";
  const sign = currencySign(currency);
  // The day and the amount are open only while rent is switched on. The address and the deposit
  // follow the lock alone, so they can be filled in without it.
  const isOff = isLocked || !rent_enabled;
  // `name` ends the class `city-rent-…` that the change handler listens for, so a new field needs
  // its selector there as well.
  const field = (name: string, label: string, value: string | number, disabled: boolean, placeholder = "") =>
    html`<label class="field"><span class="field-label">${label}</span><input class="input city-rent-${name}" name="rent-${name}" value="${value}" inputmode="${name === "address" ? "text" : "numeric"}" placeholder="${placeholder}" autocomplete="off" data-id="${id}" data-city-rent${marksHtml({ disabled })}></label>`;
  return html`<div class="city-fields" data-city-rent-fields>
    <div class="city-share"><label class="choice">Аренда офиса<input class="switch city-rent-on" name="rent-on" type="checkbox" data-id="${id}"${marksHtml({ checked: rent_enabled, disabled: isLocked })}></label>
      <span class="note city-rent-status" role="status" data-tone="saved">Сохранено</span><button class="btn btn-sm" type="button" hidden data-city-rent-keep>Сохранить моё</button></div>
    ${field("day", "Число месяца", rent_day, isOff, "1")}${field("amount", `Сумма, ${sign}`, rent_amount, isOff, moneyText(usualSum(30_000, currency)))}
    ${field("address", "Адрес офиса (ТЦ, этаж)", rent_address, isLocked)}${field("deposit", `Залог, ${sign}`, rent_deposit, isLocked)}
  </div>`;
}

/**
 * `mayRevoke` governs both directions: taking access from the people listed, and giving it to
 * shareholders who lack it.
 */
function managersHtml(city: AdminCity, mayRevoke: boolean): Html {
  const { managers, title } = city;
  // `||` skips empty strings as well as missing names, so the card and the row's name always have
  // some text.
  const nameOf = ({ full_name, username }: (typeof managers)[number]) => full_name || username || "Аккаунт";
  const people = managers.map(
    (manager) =>
      html`<span class="panel city-manager" data-key="${manager.accountKey}"${rowName(nameOf(manager))}>${personHtml({
        name: nameOf(manager),
        photo: manager.avatarUrl,
        size: "sm",
        note: dotted([
          ROLES[manager.role] ?? "Руководитель",
          manager.accessVerified ? "Есть доступ" : "Источник требует проверки",
          ...(manager.protected ? ["Защищённый аккаунт"] : []),
        ]),
      })}${
        mayRevoke &&
        iconButtonHtml({
          label: manager.protected ? "Защищённый аккаунт" : `Забрать доступ к городу ${title}`,
          icon: "user-minus",
          kind: "quiet",
          isSmall: true,
          marks: {
            "data-action": "revoke-city-access",
            "data-access-ref": manager.accountKey,
            "data-requires-write": true,
            disabled: manager.protected,
          },
        })
      }</span>`,
  );
  // Compares shareholders with managers by login, ignoring case: with a manager "Anna", the
  // regional "anna" gets no line, but a director "boris" gets one with a button to give access.
  // Someone who holds both shares is listed once.
  return html`<div class="stack city-access"><h4 class="field-label">Доступ к городу</h4>${
    people.length > 0
      ? html`<div class="toolbar">${people}</div>`
      : html`<p class="note">Нет подтверждённых руководителей. Назначения зарплаты не выдают доступ.</p>`
  }${
    mayRevoke &&
    holdersWithoutAccess(city).map(
      (login) =>
        html`<div class="toolbar" data-key="no-access-${login}"${rowName(`@${login}`)}><span class="note tone-warn">@${login} получает долю, но не может открыть город.</span><button class="btn btn-sm" type="button" data-action="give-city-access" data-login="${login}" data-requires-write>Дать доступ</button></div>`,
    )
  }</div>`;
}

/**
 * Settings and the passport are open to every reader, in archived cities too. The other buttons
 * need an active city and the matching right, and the retry also needs a connection that is not
 * ready.
 */
function actionsHtml({ is_active, provision }: AdminCity, rights: CityRights): Html {
  const action = (name: string, label: string, iconName: string, marks?: Marks) =>
    iconButtonHtml({ label, icon: iconName, kind: "quiet", marks: { "data-action": name, ...marks } });
  // For actions that change something: the mark tells them apart from those that only open a view.
  const change = (name: string, label: string, iconName: string) =>
    action(name, label, iconName, { "data-requires-write": true });
  return html`<div class="toolbar push city-actions">
    ${rights.managesTeams && is_active && html`<button class="btn btn-sm" type="button" data-action="team">Команда и доступы</button>`}
    ${action("settings", "Ставки и чаты города", "sliders-horizontal")}
    ${action("automation", "Паспорт автоматизации", "plug")}
    ${rights.edits && is_active && !provision.ready && change("provision", "Повторить автоматизацию", "refresh-cw")}
    ${rights.edits && is_active && change("rename", "Переименовать", "pencil")}
    ${rights.archives && is_active && change("archive", "Безопасно архивировать", "archive")}
  </div>`;
}

function headHtml(city: AdminCity, isRenaming: boolean): Html {
  const { title, code, country_code, currency_code, timezone, is_active, has_sheet } = city;
  // The form replaces the name and the facts. A city without a title starts from its code, so the
  // field is not blank.
  if (isRenaming) {
    return html`<form class="toolbar city-rename" data-key="rename" data-city-rename data-requires-write="shown">
      <input class="input" name="title" value="${title ?? code}" maxlength="80" aria-label="Название города" autocomplete="off">
      <button class="btn btn-main btn-icon" type="submit" aria-label="Сохранить" title="Сохранить" data-action="save">${icon("check")}</button>
      <button class="btn btn-quiet btn-icon" type="button" aria-label="Отмена" title="Отмена" data-action="cancel">${icon("x")}</button>
    </form>`;
  }
  // Missing country and currency read as "RU / RUB". The entries that do not apply are `false` and
  // are filtered out before joining, so no stray dots appear.
  const facts = [
    `${code} · ${country_code ?? "RU"} / ${currency_code ?? "RUB"} · ${timezone}`,
    has_sheet && "таблица",
    !is_active && "архив",
  ];
  return html`<div data-key="name"><h3 class="title" data-i18n-skip>${typed(title ?? code)}</h3><p class="note">${facts.filter(Boolean).join(" · ")}</p></div>`;
}

/** Why a city is not connected, before anybody opens its passport. */
function problemHtml({ is_active, provision, automation }: AdminCity): Html | undefined {
  // An archived city gets no warning, whatever state its automation stopped in.
  const help = is_active ? cityCreateIssueHelp(automation, provision) : undefined;
  return help && html`<p class="note tone-warn">${help.title}. ${help.summary}</p>`;
}

export function cityRowHtml(city: AdminCity, rights: CityRights, isRenaming: boolean): Html {
  // Covers the shares and the rent. Usernames get `rights.edits` alone, because they stay open in
  // an archived city, while access can be changed only in an active one.
  const isLocked = !rights.edits || !city.is_active;
  return html`<article class="card city-row${city.is_active ? "" : " archived"}" data-key="${city.id}" data-id="${city.id}" data-city-id="${city.id}"${rowName(city.title ?? city.code)}>
    <header class="toolbar">${headHtml(city, isRenaming)}${provisionChip(city)}${actionsHtml(city, rights)}</header>
    ${problemHtml(city)}
    ${sharesHtml(city, isLocked, rights.edits)}${rentHtml(city, isLocked)}${managersHtml(city, rights.edits && city.is_active)}
  </article>`;
}
