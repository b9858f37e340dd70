// Pops and overlays. None takes a tap away from the page, except the level's pop, which a tap closes.
import type { GameAchievement, GameEgg, GameLevel } from "../../../contracts/game";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { confettiBurst, randomBetween } from "../../../lib/screen/motion/motion";
import { xpText } from "../words";
import "./effects.css";

/**
 * The queue in results.ts adds these times up, and the pops here use the same values, so a change
 * keeps both in step.
 */
export const BADGE_STEP_MS = 720;
export const MOST_BADGE_CARDS = 2;
export const LEVEL_OVERLAY_MS = 2200;
export const RECORD_OVERLAY_MS = 1600;

const EGG_TONES = ["sparkle", "gold", "neon"];
const RAIN_BITS = 28;
const RAIN_COLOURS = ["--act", "--tier-gold", "--on-act", "--gold"];

/**
 * Adds the element to the end of the page. With lifeMs it removes itself, and the styles get the
 * same time as --life; without it the caller has to take the element away, as gamifLevelUpPop
 * does.
 */
function spawn(className: string, content: Html, lifeMs?: number): HTMLElement {
  const element = Object.assign(document.createElement("div"), {
    className: `game-fx ${className}`,
    innerHTML: content.markup,
  });
  document.body.append(element);
  if (lifeMs) {
    element.style.setProperty("--life", `${lifeMs}ms`);
    setTimeout(() => element.remove(), lifeMs);
  }
  return element;
}

function flyFromCheckButton(element: HTMLElement, lower: number): void {
  const button = document.getElementById("checkAddBtn")?.getBoundingClientRect();
  // On another tab the button is there, but has no box.
  const [x, y] = button?.width ? [button.left + button.width / 2, button.top] : [innerWidth / 2, innerHeight * 0.72];
  Object.assign(element.style, { left: `${x}px`, top: `${y + lower}px` });
}

export function spawnFlyNumber(text: string): void {
  flyFromCheckButton(spawn("game-fly", html`${text}`, 1200), 0);
}

export function spawnXpGain(points: number): void {
  flyFromCheckButton(spawn("game-fly is-xp", html`+${xpText(points)}`, 1300), 26);
}

export function spawnEmotionPop(text: string): void {
  spawn("game-pop game-emotion", html`<b>${text}</b>`, 1800);
}

export function spawnRankUp(emoji: string, label: string): void {
  confettiBurst(
    spawn(
      "game-pop game-rank",
      html`<span class="game-fx-sign">${emoji}</span><b>${`Новый ранг — ${label}`}</b>`,
      1900,
    ),
  );
}

export function spawnLevelUp(level = 0): void {
  const card = html`<div class="game-stage-card"><span class="game-rays"></span><span>Новый уровень</span><strong>${level}</strong></div>`;
  confettiBurst(spawn("game-stage game-level-up", card, LEVEL_OVERLAY_MS).firstElementChild);
}

export function spawnRecordBeat(): void {
  const card = html`<div class="game-stage-card"><strong>🏆</strong><span>Личный рекорд</span></div>`;
  spawn("game-stage game-record", card, RECORD_OVERLAY_MS);
}

export function spawnBadgeUnlock({ emoji, label }: Pick<GameAchievement, "emoji" | "label">): void {
  // Counted before this card joins the page, so the first gets place 0. The second comes 720 ms
  // later, while the first still has its 2400 ms to live, and gets place 1.
  const above = document.querySelectorAll(".game-unlock").length;
  const content = html`<span class="game-fx-sign">${emoji || "🏅"}</span><span><small>Значок получен</small><b>${label}</b></span>`;
  spawn("game-pop game-unlock", content, 2400).style.setProperty("--place", String(above));
}

/** The first two, one after the other. */
export function showBadgeCards(badges: readonly GameAchievement[], firstAtMs = 220): void {
  for (const [place, badge] of badges.slice(0, MOST_BADGE_CARDS).entries()) {
    // With the default start the two cards come at 220 and 940 ms.
    setTimeout(() => spawnBadgeUnlock(badge), firstAtMs + place * BADGE_STEP_MS);
  }
}

export function spawnEasterEgg(egg: GameEgg): void {
  // Asked here as well, because celebrateWorkdayGame calls this without looking at motion first.
  if (gamifReduceMotion() || document.hidden) return;
  document.querySelector(".game-egg")?.remove();
  // Only the listed tones reach the class name; anything else becomes sparkle.
  const tone = EGG_TONES.includes(egg.tone) ? egg.tone : "sparkle";
  const text = egg.text || "Красивое число";
  const sparks = [0, 1, 2, 3].map((place) => {
    // Four sparks a quarter turn apart: 0, 90, 180 and 270 degrees, or 18 more each for neon. The
    // distances run 34, 44, 54 and again 34 px.
    const style = `--angle:${place * 90 + (tone === "neon" ? 18 : 0)}deg;--far:${34 + (place % 3) * 10}px`;
    return html`<span class="game-spark" style="${style}"></span>`;
  });
  const lens = html`<span class="game-egg-lens"><span class="game-fx-sign">${egg.emoji || "✨"}</span>${sparks}</span>`;
  const ribbon = spawn(`game-pop game-egg is-${tone}`, html`${lens}<b>${text}</b>`, 1900);
  Object.assign(ribbon, { role: "status", ariaLabel: text });
  setTimeout(() => ribbon.classList.add("is-leaving"), 1500);
}

export function gamifLevelUpPop({ emoji, title }: Pick<GameLevel, "emoji" | "title">, reduce: boolean): void {
  for (const shown of document.querySelectorAll(".game-level-pop")) shown.remove();
  const content = html`<span class="game-fx-sign">${emoji || "🏆"}</span><span><small>Новый уровень!</small><b>${title}</b></span>`;
  // No lifetime is given, so the pop stays until close or a newer pop takes it away. close runs
  // after a tap and again at 4600 ms; the second time it finds nothing left to do.
  const pop = Object.assign(spawn("game-pop game-level-pop", content), { role: "status" });
  if (!reduce) confettiBurst(pop);
  requestAnimationFrame(() => pop.classList.add("is-shown"));
  function close(): void {
    pop.classList.remove("is-shown");
    // With reduced motion the pop goes at once; otherwise it stays 350 ms longer without is-shown,
    // which leaves time for a way out.
    if (reduce) pop.remove();
    else setTimeout(() => pop.remove(), 350);
  }
  pop.addEventListener("click", close, { once: true });
  setTimeout(close, 4600);
}

/** Over the checks. While another tab is open nothing would move, so nothing would ever be cleared away. */
export function rainConfetti(): void {
  const layer = document.getElementById("checkFx");
  if (!layer?.getClientRects().length || gamifReduceMotion()) return;
  for (let place = 0; place < RAIN_BITS; place++) {
    const bit = Object.assign(document.createElement("span"), { className: "game-rain" });
    // The colours go round in fours, so the 28 bits get seven of each.
    bit.style.cssText = `--x:${randomBetween(-46, 46)}vw;--y:${-randomBetween(40, 110)}vh;--spin:${randomBetween(-540, 540)}deg;
      left:${randomBetween(44, 52)}%;animation-duration:${randomBetween(0.9, 1.4)}s;
      background:var(${RAIN_COLOURS[place % RAIN_COLOURS.length]})`;
    // An animation that is broken off, say because the layer gets hidden, fires animationcancel
    // and not animationend. Without both the bit would stay in the layer.
    for (const end of ["animationend", "animationcancel"]) bit.addEventListener(end, () => bit.remove());
    layer.append(bit);
  }
}
