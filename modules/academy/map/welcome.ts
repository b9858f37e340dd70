// Shown until the learner closes it.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { readStored, writeStored } from "../../../lib/storage";
import type { Academy } from "../frame/screen";
import { learnerKey } from "../frame/transport";

const CLOSING_MS = 220;

const STEPS = [
  ["book-open", "Проходи уроки", "Короткие материалы по съёмке и продажам"],
  ["flame", "Держи серию 🔥", "Учись каждый день — растёт стрик и XP"],
  ["trophy", "Побеждай в лиге", "Соревнуйся с командой каждую неделю"],
] as const;

/**
 * Built anew at each call, so the check in welcomeHtml and the write in closeWelcome both follow
 * the learner that learnerKey() names at that moment.
 */
const welcomeKey = () => `tkc_acad_welcome:${learnerKey()}`;

const closeButton = (label: string) =>
  html`<button class="btn btn-quiet btn-icon" type="button" data-acad-onboard-close aria-label="${label}">${icon("x")}</button>`;

/**
 * Both variants mark their outer element with data-acad-onboard and their buttons with
 * data-acad-onboard-close. closeWelcome depends on the outer mark to find the block to take away.
 */
export function welcomeHtml({ host, isQuiet }: Pick<Academy, "host" | "isQuiet">): Html {
  // Empty markup either once this learner's flag is "1", or when things are quiet and portalAs is
  // set.
  if (readStored(welcomeKey()) === "1" || (isQuiet() && host.state.portalAs)) return html``;
  if (isQuiet()) {
    return html`<div class="card acad-welcome is-quiet" data-acad-onboard>
      <p><b>Один урок — один шаг вперёд.</b><br>Продолжи с того места, где остановился. XP и награды останутся в прогрессе.</p>
      ${closeButton("Скрыть подсказку")}
    </div>`;
  }
  return html`<section class="card acad-welcome" data-acad-onboard>
    <header><span class="acad-emoji" aria-hidden="true">🎓</span><p><b>Добро пожаловать в Академию!</b><span>Учись, прокачивай навык и зарабатывай XP.</span></p>${closeButton("Закрыть")}</header>
    <ul>${STEPS.map(([name, title, text]) => html`<li>${icon(name)}<p><b>${title}</b><span>${text}</span></p></li>`)}</ul>
    <button class="btn btn-lg btn-block" type="button" data-acad-onboard-close>Начать учиться</button>
  </section>`;
}

export function closeWelcome(button: HTMLElement): void {
  // The flag is written before the block goes, so a repaint during the closing 220 ms no longer
  // brings the welcome back.
  writeStored(welcomeKey(), "1");
  const block = button.closest("[data-acad-onboard]");
  block?.classList.add("is-closing");
  // A timer, not the end of a transition, removes the block, so it goes even where nothing is
  // animated. With no block found, both steps do nothing.
  setTimeout(() => block?.remove(), CLOSING_MS);
}
