// A manager's own achievements, in the settings.
import type { RoleAchievementsReply } from "../../../contracts/game";
import type { Html } from "../../../contracts/html";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { paint } from "../../../lib/dom/paint";
import { cityFacts } from "../../../lib/domain/city";
import { bindActions } from "../../../lib/screen/actions";
import { meterHtml } from "../../../lib/screen/look/figures";
import { confettiBurst } from "../../../lib/screen/motion/motion";
import { createRead } from "../../../lib/screen/read";
import { showBadgeCards } from "../celebrations/effects";
import { parseRoleAchievements } from "../parse";
import { captureActor } from "../words";
import { awardsHtml } from "./awards";

/**
 * A role that is not listed here gets the city manager's title in `cardHtml`.
 */
const ROLE_TITLES = new Map([
  ["head_admin", "Управление сетью"],
  ["regional", "Регионал"],
]);
const GOAL = { emoji: "🏆", label: "Достижение", desc: "" };

/**
 * Each list appears with its heading only when it has something in it, and no city title at all
 * reads as all available cities.
 */
function cardHtml(reply: RoleAchievementsReply, cityTitles: readonly string[]): Html {
  const { role, unlockedCount, totalCount, achievements, locked } = reply;
  // Whole percents, for the figure and the meter alike: 3 of 8 gives 37.5 and so 38. Without the
  // check, 0 of 0 would come out as NaN.
  const share = totalCount ? Math.round((unlockedCount * 100) / totalCount) : 0;
  return html`<header class="game-line">
      <span class="game-sign is-large tone-gold">${icon("trophy")}</span>
      <span class="game-words">
        <h2 class="title">${ROLE_TITLES.get(role) ?? "Руководитель города"}</h2>
        <span class="caption">${`${unlockedCount} из ${totalCount} достижений`}</span>
        <span class="note">${cityTitles.join(" · ") || "Все доступные города"}</span>
      </span>
      <b class="figure">${share}%</b>
    </header>
    ${meterHtml({ value: share, of: 100, tone: "gold", size: "thick" })}
    ${achievements.length > 0 && html`<h3 class="game-heading">Получено</h3>${awardsHtml(achievements, { ...GOAL, earned: "Получено" })}`}
    ${locked.length > 0 && html`<h3 class="game-heading">Следующие цели</h3>${awardsHtml(locked, GOAL)}`}`;
}

/**
 * The button carries `data-achievements-retry`, the action that `mount` binds to
 * `loadRoleAchievements`; rename both together.
 */
function failureHtml(message: string): Html {
  return html`<div class="beta-empty is-error" role="alert">
    ${icon("circle-alert")}<p>Достижения не загрузились</p><span class="beta-empty-sub">${message}</span>
    <button class="btn" type="button" data-achievements-retry>Повторить</button>
  </div>`;
}

export default defineEntry({
  offers: ["loadRoleAchievements"],
  mount(host) {
    const { roleAchievementsCard: card } = findElements({ roleAchievementsCard: "element" });

    // Paints first and celebrates after, because the confetti starts from the `header` that
    // `cardHtml` has just put into the card.
    function renderRoleAchievements(reply: RoleAchievementsReply): void {
      paint(
        card,
        cardHtml(
          reply,
          reply.scope.map((code) => cityFacts(host.state.cities, code).title),
        ),
      );
      // Only codes that are also among `achievements` are celebrated, as the toast takes its emoji
      // and label from there.
      const fresh = reply.achievements.filter(({ code }) => reply.newlyUnlocked.includes(code));
      for (const { emoji, label } of fresh) host.toast(`Новое достижение: ${emoji || "🏆"} ${label}`, "success");
      // With reduced motion the toasts above still tell the news; only the confetti and the badge
      // cards are dropped.
      if (!fresh.length || gamifReduceMotion()) return;
      confettiBurst(card.querySelector("header"));
      showBadgeCards(fresh);
    }

    // The server tells of a new achievement once, so a reply is kept for as long as the person is the same.
    const read = createRead(
      { ...host, capture: captureActor },
      {
        url: () => "/api/my/role-achievements",
        parse: parseRoleAchievements,
        paint: (reply) => reply && renderRoleAchievements(reply),
        // Neither branch runs once a read has succeeded, so the card painted from the reply stays.
        onStatus({ loading, failure }) {
          if (loading) paint(card, html`<p class="muted" role="status">Загрузка достижений…</p>`);
          else if (failure) paint(card, failureHtml(failure.message));
        },
        failure: "Не удалось загрузить достижения",
      },
    );

    // Serves both the callers of the entry and the retry button. While a read is under way nothing
    // is cleared; otherwise the held reply goes first, and the card is painted from the next one.
    function loadRoleAchievements(): Promise<boolean> {
      // With the last reply still held, an older copy from the device would have it painted and celebrated again.
      if (!read.status.loading) read.clear();
      return read.load();
    }

    bindActions(host, card, { click: { "achievements-retry": loadRoleAchievements } });
    return { loadRoleAchievements };
  },
});
