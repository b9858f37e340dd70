// Seasons, and a person's saved conditions.
import type { SeasonCreate, TemplateSave } from "../../../contracts/arena-league";
import { isIsoDate } from "../../../lib/domain/dates";
import { bindActions } from "../../../lib/screen/actions";
import type { Order, Sender } from "../../../lib/screen/arena-sender";
import type { Editor } from "../composer/editor";
import type { Arena } from "../context";
import { SEASONS, SEASONS_READ, TEMPLATES } from "../reads/addresses";

/**
 * Templates and seasons belong to no city, so a fixed word fills the place where a duel's order
 * names one, next to the address of the read that the command refers to.
 */
const ON_TEMPLATES = { city: "personal", readPath: TEMPLATES };
const ON_SEASONS = { city: "personal", readPath: SEASONS_READ };

/** Neither can be taken back. */
const SEASON_QUESTIONS: Readonly<Record<string, [question: string, okLabel: string]>> = {
  finish: ["Завершить сезон и зафиксировать чемпионов?", "Завершить сезон"],
  archive: ["Убрать сезон в архив?", "В архив"],
};

/**
 * Reads the fields straight from the page when the button is pressed. A missing field counts as
 * empty and fails the same checks as a blank one; each failure is thrown with the text for the
 * person.
 */
function readSeasonForm(page: HTMLElement): SeasonCreate {
  const typedIn = (name: string) =>
    page.querySelector<HTMLInputElement>(`.duel-season-create [name="${name}"]`)?.value.trim() ?? "";
  const [title, startsOn, endsOn] = [typedIn("title"), typedIn("startsOn"), typedIn("endsOn")];
  if (!title) throw new Error("Укажи название сезона");
  if (!isIsoDate(startsOn) || !isIsoDate(endsOn)) throw new Error("Укажи даты начала и конца сезона");
  // ISO dates sort as text, so 2026-09-30 is less than 2026-10-01. This holds because the line
  // above has checked both. Equal dates pass, which allows a season of one day.
  if (endsOn < startsOn) throw new Error("Сезон не может закончиться раньше, чем начнётся");
  return { title, startsOn, endsOn };
}

export function bindManagementCommands({ host, page, model }: Arena, editor: Editor, sender: Sender): void {
  async function saveTemplate(kind: TemplateSave["kind"]): Promise<Order | undefined> {
    // Baseline and form are both read before the title is asked for, so later changes do not slip
    // into the template.
    const current = model().templates.data?.offlineCurrent;
    const { photo, city } = editor.composition();
    const { format, stakeMode, stakeAmount, stakePercent, durationMinutes, wagerComment } =
      kind === "city" ? city : photo;
    // A city template without a metric is rejected here, before the person has to think of a
    // title.
    if (kind === "city" && !city.metric)
      throw new Error("Выбери, что определяет победителя: общий сбор или сбор на выход");
    // The two drafts name their mode differently: the city's windowMode is saved as duelMode, like
    // the photographers'.
    const own =
      kind === "city" ? { duelMode: city.windowMode, metric: city.metric || undefined } : { duelMode: photo.duelMode };
    const title = (
      await host.prompt({ title: "Сохранить текущие условия", label: "Название шаблона", okText: "Сохранить" })
    )?.trim();
    // A closed prompt and a title of mere spaces both end here without an order.
    if (!title) return undefined;
    const conditions = { format, stakeMode, stakeAmount, stakePercent, durationMinutes, wagerComment, ...own };
    const offline = {
      ...ON_TEMPLATES,
      operation: "arena.template.save",
      current,
      entityKey: `arena-templates:${current?.ownerUid}`,
    };
    return { path: TEMPLATES, body: { kind, title, conditions } satisfies TemplateSave, offline };
  }

  async function archiveTemplate(id: string): Promise<Order | undefined> {
    const template = model().templates.data?.items.find((each) => each.id === id);
    const offline = {
      ...ON_TEMPLATES,
      operation: "arena.template.archive",
      current: template?._offlineCurrent,
      entityKey: `arena-template:${id}`,
    };
    // A template that has left the list in the meantime gives no order.
    return template && { path: `${TEMPLATES}/${encodeURIComponent(id)}/archive`, body: {}, offline };
  }

  async function createSeason(): Promise<Order> {
    const current = model().management.data?.seasons.offlineCurrent;
    // A new season has no id yet, so the command refers to the list of seasons as a whole.
    const offline = { ...ON_SEASONS, operation: "arena.season.create", current, entityKey: "arena-seasons" };
    return { path: SEASONS, body: readSeasonForm(page), offline };
  }

  async function changeSeason(action: string, id = ""): Promise<Order | undefined> {
    const season = model().management.data?.seasons.items.find((each) => each.id === id);
    // An action without a question, such as activate, yields an empty list here and goes ahead
    // without a dialog.
    const [question, okLabel] = SEASON_QUESTIONS[action] ?? [];
    // The season is looked up before the dialog, so its baseline is the one the person saw when
    // asked.
    if (!season || (question && !(await host.confirm(question, { okLabel })))) return undefined;
    // Archiving has an operation name of its own, although its request goes to the same address as
    // the other actions.
    const operation = action === "archive" ? "arena.season.archive" : "arena.season.action";
    const offline = { ...ON_SEASONS, operation, current: season._offlineCurrent, entityKey: `arena-season:${id}` };
    return { path: `${SEASONS}/${encodeURIComponent(id)}/action`, body: { action }, offline };
  }

  // For saving a template, a value other than city counts as photo, so the kind passed on is one
  // of the two.
  bindActions(host, page, {
    click: {
      "duel-template-save": (kind, button) => sender.run(button, () => saveTemplate(kind === "city" ? kind : "photo")),
      "duel-template-archive": (id, button) => sender.run(button, () => archiveTemplate(id)),
      "duel-season-create": (_, button) => sender.run(button, createSeason),
      "duel-season-action": (action, button) =>
        sender.run(button, () => changeSeason(action, button.dataset.duelSeasonId)),
    },
  });
}
