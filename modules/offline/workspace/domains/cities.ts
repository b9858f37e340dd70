/*
 * Turns a saved cities section into proposal forms: creating a city, editing its details,
 * requesting provisioning or archiving, and changing its team. cityForms is the entry point: it
 * draws the creation form first, then walks the saved rows and gives each usable city an entry
 * with the offers from cityOffers. An offer is a form design without city, baseline and entity
 * key, which cityForms adds when it hands the offer to the desk. The set desk.seen is shared by
 * these steps and keeps a city or the creation form from being drawn twice.
 */
import { asRecord, asRecords, asText } from "../../../../lib/parse";
import type { Desk, Section, SectionForms } from "../desk";
import type { FormDesign, FormField, Values } from "../form/design";
import { approver, cityCap, owner, staff } from "../gates";
import { addEntry, addLine, type Row } from "./listing";
import { ownChange } from "./words";

const CHAT_ROLES = [
  ["none", "Не добавлять"],
  ["member", "Участник"],
  ["moderator", "Модератор"],
  ["full_admin", "Полный администратор"],
] as const;
const VK_ROLES = [
  ["none", "Не добавлять"],
  ["member", "Участник"],
  ["admin", "Администратор"],
] as const;

/**
 * Accepts digits with no sign, space or leading zero, so "42" passes while "0", "042" and " 42" do
 * not.
 */
const NUMERIC_ID = /^[1-9]\d*$/;

const TITLE: FormField = { name: "title", label: "Название" };
const PLACE: readonly FormField[] = [
  { name: "timezone", label: "Таймзона IANA" },
  { name: "country_code", label: "Код страны" },
];

/**
 * The given role is the starting choice for both Telegram chats, while the VK role starts at
 * "none", so VK membership has to be picked deliberately.
 */
function memberFields(role: string): FormField[] {
  return [
    { name: "adminRole", label: "Админ-чат Telegram", type: "select", choices: CHAT_ROLES, start: role },
    { name: "workRole", label: "Рабочий чат Telegram", type: "select", choices: CHAT_ROLES, start: role },
    { name: "vkRole", label: "Роль VK", type: "select", choices: VK_ROLES, start: "none" },
    { name: "vkId", label: "Числовой ID VK" },
    { name: "expiresOn", label: "Срок доступа (пусто — постоянно)", type: "date" },
  ];
}

/**
 * A member may carry the id under either name, and tgId wins when both are present. Comparing as
 * text makes a numeric 42 and a typed "42" the same person.
 */
const telegramId = (member: Row) => asText(member.tgId ?? member.tg_user_id);
const teamOf = (baseline: unknown) => asRecords(asRecord(baseline).team);

/**
 * Checks both ids before a member enters the team. An empty VK id is allowed, a filled one must be
 * numeric. The tgId argument is written last, so the id checked here replaces whatever the form
 * held under that name: " 42 " typed in the adding form is sent as "42".
 */
function readMember(fields: Values, tgId: string): Row {
  if (!NUMERIC_ID.test(tgId)) throw new Error("Нужен числовой Telegram ID");
  if (fields.vkId && !NUMERIC_ID.test(asText(fields.vkId))) throw new Error("Нужен числовой VK ID");
  return { ...fields, tgId };
}

type Offer = Omit<FormDesign, "city" | "current" | "entityKey">;

/** Each form sends the whole team as its baseline has it, with one member added, changed or left out. */
function teamOffers(key: string, path: string, baseline: Row): Offer[] {
  const common = {
    operation: "city.team",
    path: `${path}/team`,
    waitsForOwn: [
      "city.team",
      "Предыдущая правка команды ожидает сверки. Обновите сохранённый город перед следующей правкой",
    ],
  } as const;
  const adding: Offer = {
    ...common,
    key: `${key}|team-add`,
    title: "Добавить участника команды",
    fields: [{ name: "tgId", label: "Числовой ID Telegram" }, ...memberFields("member")],
    // The duplicate check and the new list both use the baseline given at build time, not the one
    // the forms were drawn from, so the sent team matches the baseline of that draft.
    build({ fields, baseline: team }) {
      const tgId = asText(fields.tgId).trim();
      if (teamOf(team).some((member) => telegramId(member) === tgId)) {
        throw new Error("Участник уже есть в сохранённой команде");
      }
      return { items: [...teamOf(team), readMember(fields, tgId)] };
    },
  };
  // Members that are locked, come from the template or have no numeric id get no edit or removal
  // form. They still travel in every sent list, because the builders below start from the
  // unfiltered team.
  const changeable = teamOf(baseline).filter(
    (member) => NUMERIC_ID.test(telegramId(member)) && !member.locked && member.source !== "template",
  );
  const changes = changeable.flatMap((member): Offer[] => {
    const id = telegramId(member);
    const name = asText(member.username) || id;
    const { adminRole, workRole, vkRole, vkId, expiresOn } = member;
    return [
      {
        ...common,
        key: `${key}|team-edit|${id}`,
        title: `Роли участника · ${name}`,
        fields: memberFields("full_admin"),
        initial: { adminRole, workRole, vkRole, vkId, expiresOn },
        // Replaces the matching member in place and lays the form's values over the old record, so
        // properties the form does not carry survive and the order of the team stays the same.
        build({ fields, baseline: team }) {
          const changed = readMember(fields, id);
          return { items: teamOf(team).map((one) => (telegramId(one) === id ? { ...one, ...changed } : one)) };
        },
      },
      {
        ...common,
        key: `${key}|team-remove|${id}`,
        title: `Убрать участника · ${name}`,
        build: ({ baseline: team }) => ({ items: teamOf(team).filter((one) => telegramId(one) !== id) }),
      },
    ];
  });
  return [adding, ...changes];
}

function cityOffers(id: string, baseline: Row, section: Section, desk: Desk): Offer[] {
  // The active flag is split off because it decides which offers appear; the remaining properties
  // prefill the editing form.
  const { is_active, ...city } = asRecord(baseline.city);
  const { actor } = asRecord(section.value.offlineOperations);
  const path = `/api/cities/${encodeURIComponent(id)}`;
  const key = `city:${id}`;
  const editing: Offer = {
    key: `${key}|edit`,
    title: "Название, страна и таймзона",
    fields: [TITLE, ...PLACE],
    initial: city,
    build: ({ fields }) => fields,
    operation: "city.update",
    path,
    method: "PATCH",
    waitsForOwn: ownChange("city.update"),
  };
  const provision: Offer = {
    key: `${key}|provision`,
    title: "Запросить подключение / сверку города",
    build: () => ({}),
    operation: "city.provision",
    path: `${path}/provision`,
  };
  const archiving: Offer = {
    key: `${key}|archive`,
    title: "Предложить архивацию города",
    build: () => ({}),
    operation: "city.archive",
    path: `${path}/archive`,
  };
  // Admin rights are read from the actor saved with the section, whereas owner and approver are
  // asked of the desk. The offers are therefore independent: an owner who is not an admin there
  // gets the team forms without the editing form.
  const isAdmin = asRecord(actor).role === "admin";
  return [
    ...(isAdmin ? [editing] : []),
    ...(isAdmin && is_active ? [provision] : []),
    ...(owner(desk) ? teamOffers(key, path, baseline) : []),
    ...(approver(desk) && is_active ? [archiving] : []),
  ];
}

function addCreation(place: Element, section: Section, desk: Desk): void {
  // The section is drawn from several saved copies, so the key in desk.seen keeps the creation
  // form to one per desk. It is set after the checks pass, which leaves a later section free to
  // offer the form if this one may not.
  if (!owner(desk) || !cityCap(section, "personal") || desk.seen.has("city:create")) return;
  desk.seen.add("city:create");
  addLine(
    place,
    "Новый город создаётся без регионального процента. Обязательные администраторы задаются серверным шаблоном. Внешние подключения ожидают серверной очереди.",
  );
  desk.form(place, section, {
    key: "city:create",
    title: "Создать город",
    fields: [{ name: "code", label: "Код города" }, TITLE, ...PLACE],
    build: ({ fields }) => ({ ...fields, team: [] }),
    operation: "city.create",
    path: "/api/cities",
    city: "personal",
    current: null,
    // Every creation is an entity of its own: two of them do not wait for each other.
    entityKey: (body) => `city:new:${asText(body.clientKey)}`,
  });
}

export const cityForms: SectionForms = (place, section, desk) => {
  if (!staff(desk)) return;
  addCreation(place, section, desk);
  const { value } = section;
  // A section holds either a list of cities or one city; a missing list is what marks the second
  // kind.
  const rows = value.cities === undefined ? [asRecord(value.city)] : asRecords(value.cities);
  for (const row of rows) {
    // The section-wide baseline is a fallback for the single-city kind alone. A list row without
    // its own baseline must not borrow one, since it could belong to another city.
    const current = asRecord(row._offlineCurrent ?? (value.cities === undefined && value._offlineCurrent));
    const saved = asRecord(current.city);
    const [id, code] = [asText(row.id ?? saved.id), asText(row.code ?? saved.code)];
    const key = `city:${id}`;
    // A row needs an id and a saved city to stand on. Skipped rows are not marked as seen, so
    // another copy of the same city can still be drawn.
    if (!id || !saved.id || !cityCap(section, code) || desk.seen.has(key)) continue;
    desk.seen.add(key);
    const entry = addEntry(place, asText(row.title) || asText(saved.title));
    addLine(entry, "Код города после создания не меняется. Внешние шаги выполняет серверная очередь.");
    if (owner(desk)) {
      addLine(
        entry,
        "Числовой ID и действующие роли повторно сверит CRM при отправке. Обязательные участники серверного шаблона сохраняются.",
      );
    }
    for (const offer of cityOffers(id, current, section, desk)) {
      desk.form(entry, section, { ...offer, city: code, current, entityKey: id });
    }
  }
};
