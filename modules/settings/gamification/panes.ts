/*
 * Turns a gamification config into the markup of its editor: a tab bar with one panel for each
 * tab. The config goes through `tabsOf`, which builds the panes out of titled sections, and these
 * out of the row and field builders of `rows.ts`; `editorHtml` then walks that one tab list twice,
 * for the buttons and for the panels, and pairs them by key. No state is kept between calls. The
 * `data-gamif-*` attributes are what `redraw.ts` finds lists, rows and fields by once the markup
 * is painted, so they have to change together with it.
 */
import type { GamifConfig, MemePeriod, MemePlace, RoleScope } from "../../../contracts/gamif-config";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { GAMIF_EMO_EVENTS } from "../../../lib/domain/gamif-config";
import { MEME_CATALOG } from "../../../lib/domain/leaderboard-memes";
import { leaderboardMemes as memePreviews } from "../../../lib/screen/memes/memes";
import { pluralize } from "../../../lib/text";
import {
  achievementRow,
  eggRow,
  levelRow,
  numberField,
  type RowKind,
  rankRow,
  roleAchievementRow,
  selectField,
  streakRow,
} from "./rows";

/**
 * The order is that of the slots in a column. The codes index `leaderboardMemes[place]` and also
 * end up in field names such as `meme-leader-day`.
 */
const MEME_PERIODS: readonly [MemePeriod, string][] = [
  ["day", "День"],
  ["decade", "Декада"],
  ["month", "Месяц"],
  ["all", "Всё время"],
];

/**
 * Without a count the header has no chip.
 */
function section(title: string, subLine: string, body: HtmlValue, count = ""): Html {
  return html`<section class="panel">
    <header class="panel-head">
      <div><h3>${title}</h3><p class="note">${subLine}</p></div>
      ${count && html`<span class="chip">${count}</span>`}
    </header>
    <div class="gamif-body">${body}</div>
  </section>`;
}

/**
 * The kind has to equal the one in the rows' own `data-gamif-row`: on a redraw a kept row is
 * appended to the list that bears its kind. The button stands outside the list, so an appended row
 * still lands above it.
 */
function rowList(kind: RowKind, rows: Html[], addLabel: string): Html {
  return html`<div class="gamif-rows" data-gamif-rows="${kind}">${rows}</div>
    <button class="btn btn-sm" type="button" data-gamif-add="${kind}">${icon("plus")}${addLabel}</button>`;
}

/**
 * The count is taken from the rows being drawn; a row added or deleted afterwards does not change
 * the chip.
 */
function achievementsPane(kind: RowKind, rows: Html[], title: string, subLine: string): Html {
  const count = `${rows.length} ${pluralize(rows.length, "награда", "награды", "наград")}`;
  return section(title, subLine, rowList(kind, rows, "Добавить достижение"), count);
}

function progressPane({ ranks, milestones, xp, levels, streakRewards }: GamifConfig): Html[] {
  // Object keys are strings, so the days are compared as numbers: as text, "14" would stand before
  // "7".
  const streaks = Object.entries(streakRewards.daysXp)
    .sort(([a], [b]) => Number(a) - Number(b))
    .map(([day, bonus]) => streakRow(Number(day), bonus));
  // Milestones and XP values are single fields and not rows, so `draw` takes them from the config
  // even when it keeps the typed rows.
  return [
    section(
      "🏆 Ранги смены",
      "порог ₽ за смену · название · эмодзи",
      rowList("rank", ranks.map(rankRow), "Добавить ранг"),
    ),
    section(
      "💎 Милстоуны",
      "₽ за смену, через запятую",
      html`<input class="input" data-gamif-field="milestones" value="${milestones.join(", ")}" aria-label="Милстоуны" placeholder="3000, 5000, 8000…" autocomplete="off">`,
    ),
    section(
      "⭐ XP за чек",
      "очки за чек и разовые бонусы",
      html`<div class="form-row">
        ${numberField("perCheck", "База за чек", xp.perCheck)}
        ${numberField("perRub", "За каждый ₽ суммы", xp.perRub)}
        ${numberField("milestoneBonus", "Бонус за милстоун", xp.milestoneBonus)}
        ${numberField("rankUpBonus", "Бонус за новый ранг", xp.rankUpBonus)}
        ${numberField("recordBonus", "Бонус за рекорд смены", xp.recordBonus)}
      </div>`,
    ),
    section("🎚 Уровни", "порог XP · название · эмодзи", rowList("level", levels.map(levelRow), "Добавить уровень")),
    section("🔥 Серия дней", "разовый бонус XP за серию", [
      rowList("streak", streaks, "Добавить порог серии"),
      numberField("freezeAllowed", "Заморозок серии", streakRewards.freezeAllowed),
    ]),
  ];
}

function reactionsPane({ eggs, emotions }: GamifConfig): Html[] {
  // One text per line, and an event that the config lacks is allowed. The value sits tight between
  // the tags, since any space there would become part of the text.
  const texts = GAMIF_EMO_EVENTS.map(
    ({ key, label, hint }) => html`<label class="field">
      <span class="field-label"><span>${label}</span> <span class="note">${hint}</span></span>
      <textarea class="input" rows="3" data-gamif-field="emotion-${key}" placeholder="Один текст на строку">${emotions[key]?.join("\n")}</textarea>
    </label>`,
  );
  return [
    section("✨ Пасхалки", "реакции на красивые суммы", rowList("egg", eggs.map(eggRow), "Добавить пасхалку")),
    section("💬 Эмоции", "тексты поздравлений", html`<div class="gamif-columns">${texts}</div>`),
  ];
}

function memeColumn(place: MemePlace, title: string, { leaderboardMemes }: GamifConfig): Html {
  // Each place offers only the memes of its own kind; a stored one of another kind still appears,
  // because `selectField` adds what the list lacks.
  const memes = MEME_CATALOG.filter(({ kind }) => kind === place);
  // The choice that switches the slot off comes first as long as no id is a plain integer: an
  // object lists such keys before all others.
  const choices = {
    "": "Выключено",
    ...Object.fromEntries(memes.map(({ id, label, explicit }) => [id, explicit ? `${label} · 18+` : label])),
  };
  // The same stored choice feeds the select and the preview, so both agree when drawn. `paintAnew`
  // hydrates the previews after painting.
  const slots = MEME_PERIODS.map(([period, label]) => {
    const chosen = leaderboardMemes[place][period];
    return html`<div class="gamif-meme-slot">
      ${selectField(`meme-${place}-${period}`, label, choices, chosen)}
      <div data-gamif-preview>${memePreviews.pickerPreviewHtml(chosen)}</div>
    </div>`;
  });
  return html`<div class="stack"${rowName(title)}><h4>${title}</h4>${slots}</div>`;
}

function memesPane(config: GamifConfig): Html {
  // The place is used twice, as the `kind` in the catalogue and as the key in the config, so both
  // must spell it alike.
  const columns = [memeColumn("leader", "Первое место", config), memeColumn("last", "Последнее место", config)];
  const aboutPreviews = html`<p class="note">Видео постоянно играет без звука у имени в рейтинге и в этом превью. Метка 18+ остаётся видна.</p>`;
  // The count is written by hand: 2 places by 4 periods make 8. The tab's badge in `tabsOf`
  // repeats it, so a new period changes both.
  return section(
    "Мемы рейтинга",
    "Один общий выбор для руководителей и фотографов. В рейтинге показывается компактное превью прямо у имени.",
    [html`<div class="gamif-columns">${columns}</div>`, aboutPreviews],
    "8 слотов",
  );
}

function tabsOf(config: GamifConfig): { key: string; label: string; count?: number; pane: HtmlValue }[] {
  const roleRows = (scope: RoleScope) => config.roleAchievements[scope].map((one) => roleAchievementRow(scope, one));
  // The badge and the pane come from the same array, so the tab and the section's chip show the
  // same number.
  const achievementsTab = (
    key: string,
    label: string,
    kind: RowKind,
    rows: Html[],
    title: string,
    subLine: string,
  ) => ({
    key,
    label,
    count: rows.length,
    pane: achievementsPane(kind, rows, title, subLine),
  });
  // The order here is the order on screen, and the first tab is the one shown. A tab's key and its
  // row kind are separate names: `lead` ties a button to its panel, `cityLead` ties rows to their
  // list.
  return [
    achievementsTab(
      "photo",
      "Фотографы",
      "achievement",
      config.achievements.map(achievementRow),
      "Достижения фотографов",
      "Открываются по личным чекам, сменам, серии и карьерному прогрессу.",
    ),
    achievementsTab(
      "lead",
      "Руководители",
      "cityLead",
      roleRows("cityLead"),
      "Достижения руководителей",
      "Считаются только по закрытым дням закреплённого города.",
    ),
    achievementsTab(
      "regional",
      "Регионалы",
      "regional",
      roleRows("regional"),
      "Достижения регионалов",
      "Учитывают закрытые дни и совместный результат закреплённых городов.",
    ),
    { key: "progress", label: "Прогресс", pane: progressPane(config) },
    { key: "reactions", label: "Пасхалки", count: config.eggs.length, pane: reactionsPane(config) },
    { key: "memes", label: "Мемы", count: 8, pane: memesPane(config) },
  ];
}

/** The tab bar and all six panes, the first one shown. */
export function editorHtml(config: GamifConfig): Html {
  const tabs = tabsOf(config);
  // The count is compared with undefined so that an empty list still shows 0. `String` gives
  // `aria-selected` the word "false", which the attribute needs on the other tabs.
  const buttons = tabs.map(
    ({ key, label, count }, index) =>
      html`<button type="button" role="tab" aria-selected="${String(index === 0)}" data-gamif-editor-tab="${key}">${label}${count !== undefined && html`<small>${count}</small>`}</button>`,
  );
  // The same index test as for the buttons, so the selected tab and the visible panel agree. Each
  // drawing starts at the first tab again, whichever was open before.
  const panes = tabs.map(
    ({ key, label, pane }, index) =>
      html`<div class="stack" role="tabpanel" aria-label="${label}" data-gamif-editor-pane="${key}"${index > 0 && " hidden"}>${pane}</div>`,
  );
  return html`<div class="tabs" role="tablist" aria-label="Каталоги геймификации">${buttons}</div>${panes}`;
}
