// «Прогресс» on the cabinet's first tab.

import type { GameProfile } from "../../../contracts/game";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { daysText } from "../../../lib/domain/counts";
import { globals } from "../../../lib/globals";
import { meterHtml } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { gamifCelebrations } from "../celebrations/after-card";
import { parseProfile } from "../parse";
import { cabinetMoney, captureActor, isQuietGame, nextLevelText, PROFILE_PATH, xpText } from "../words";
import { awardHtml } from "./awards";
import { renderGamifBattle, renderGamifFame, renderGamifLeague, renderGamifQuests } from "./contests";

/**
 * At the top level there is no next one to count towards, so the meter is filled to 100 whatever
 * `progress` says, and the caption and the tone change with it.
 */
function levelHtml({ level }: GameProfile): Html {
  const tone = level.max ? "gold" : "violet";
  return html`<div class="game-line">
      <span class="game-sign is-large game-crest tone-${tone}">${level.emoji || "🐣"}<b>${level.level}</b></span>
      <span class="game-words"><b class="title">${level.title || "Новичок"}</b> <span class="caption">${level.max ? "Максимальный уровень" : nextLevelText(level)}</span></span>
    </div>
    ${meterHtml({ value: level.max ? 100 : level.progress, of: 100, tone, size: "thick" })}`;
}

/**
 * A streak of 0 gets a call to act, even if there was a longer one before. With 5 days now and a
 * longest of 12 the note names 12; once the current streak reaches the longest, it is itself the
 * record.
 */
function streakNote({ current, longest }: GameProfile["streak"]): string {
  if (!current) return "пробей чек сегодня";
  return longest > current ? `рекорд серии ${longest}` : "твой рекорд серии";
}

function tilesHtml({ streak, records: { bestShiftRub } }: GameProfile): Html {
  return html`<div class="game-tiles">
    <div class="game-tile ${streak.current > 0 && "tone-copper"}">
      <b class="title amount">🔥 <span>${daysText(streak.current)}</span></b> <span class="caption">серия подряд</span> <span class="note">${streakNote(streak)}</span>
    </div>
    <div class="game-tile">
      <b class="title amount">🏆 <span>${cabinetMoney(bestShiftRub)}</span></b> <span class="caption">рекорд смены</span>
      <span class="note">${bestShiftRub > 0 ? "личный максимум" : "ещё не установлен"}</span>
    </div>
  </div>`;
}

/**
 * Earned badges come first and the total counts both lists: 3 earned and 5 locked read "3 из 8".
 * Passing no `earned` word is what makes `awardHtml` draw a badge as locked and with its goal.
 * "заблокировано" appears only where the badge has no description of its own.
 */
function badgesHtml({ achievements, locked }: GameProfile): Html {
  const total = achievements.length + locked.length;
  const words = { emoji: "🏅", label: "Значок", desc: "" };
  const awards = [
    ...achievements.map((award) => awardHtml(award, { ...words, earned: "получено" })),
    ...locked.map((award) => awardHtml(award, { ...words, desc: "заблокировано" })),
  ];
  return html`<h4 class="game-heading">Значки <span class="note">${`${achievements.length} из ${total}`}</span></h4>
    ${total ? html`<div class="game-grid">${awards}</div>` : html`<p class="muted">Значки появятся здесь</p>`}`;
}

/**
 * Level, streak and badges are drawn even for an empty profile. Quests, league, battle and fame
 * return empty markup when they have nothing, so they need no checks here.
 */
function progressHtml(profile: GameProfile): Html {
  const body = html`<div class="stack">${levelHtml(profile)}${tilesHtml(profile)}${badgesHtml(profile)}</div>`;
  return html`<div class="stack">
    ${panelHtml({ title: "Прогресс", note: xpText(profile.xp), body })}
    <div class="game-columns">${renderGamifQuests(profile.quests)}<div class="stack">${renderGamifLeague(profile.league)}${renderGamifBattle(profile.cityBattle)}</div></div>
    ${renderGamifFame(profile.fame)}
  </div>`;
}

/**
 * Returns only the loading function. The read lives in the closure, so its data and status last
 * from one call to the next.
 */
export function createProgressCard(host: Host) {
  // Looked up on each use, since the card may be absent from the page. Each user of it has to cope
  // with null.
  const box = () => document.getElementById("todayProgress");

  // A change of tab does not outdate this read, only a change of person does.
  const read = createRead(
    { ...host, capture: captureActor },
    {
      url: () => globals.withPortalAs(PROFILE_PATH),
      parse: parseProfile,
      // The mode is checked when the reply arrives and not when it was asked for, so a home board
      // switched on in between keeps the card from being filled.
      paint(profile) {
        const card = box();
        if (card && profile && !isQuietGame()) patch(card, progressHtml(profile));
      },
      onStatus({ hasData, loading, failure }) {
        const card = box();
        // A repeated load with data on hand changes nothing yet: the old card stays in view, and
        // its visibility is settled when the read ends.
        if (!card || (loading && hasData)) return;
        // The tall card's room is held, or it would push the page down when it arrives.
        if (loading) patch(card, html`<div class="panel card">${skeletonHtml(4)}</div>`);
        // Set on every settled status, because a failure hides the card even when older data is
        // held. The next good read may bring the same markup, and then this line alone makes the
        // card visible again.
        card.hidden = isQuietGame() || Boolean(failure) || !(hasData || loading);
      },
      failure: "Не удалось загрузить достижения",
    },
  );

  // Without the card on the page no request is made. Celebrations wait for the reload to report
  // success, by which time the read's `data` holds the profile they are given.
  return async function loadGamifProfile(): Promise<void> {
    const card = box();
    // The device's copy may know an older level, which is nothing to celebrate.
    if (card && (await read.reload()) && read.data) gamifCelebrations(host, read.data, card);
  };
}
