/** «Главное за день»: who leads, and what needs a look. */
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { meterHtml } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { percent } from "../../../lib/screen/rail-figures";
import { roubles } from "../format";
import { amountOf, type NetworkDay } from "./network-day";

/**
 * The text may be markup, because a list of names carries its own span for the remainder. Without
 * a tone the finding is neutral.
 */
interface Finding {
  icon: string;
  tone?: Tone;
  title: string;
  text: HtmlValue;
}

function namesHtml(names: readonly string[]): Html {
  // Names past the third are only counted: five cities give three names and "и ещё 2".
  return html`${names.slice(0, 3).join(", ")}${names.length > 3 && html` <span>и ещё ${names.length - 3}</span>`}`;
}

/**
 * Missing finance comes first, since it makes the other figures partial, and drops out when
 * nothing is missing. The other three subjects always have an entry, either the finding or its
 * quiet counterpart, so the list shows three or four.
 */
function findingsOf(network: NetworkDay, cityTitle: (code: string) => string): (Finding | false)[] {
  const { unavailable, openCodes, withoutTransfer, advertiser } = network;
  const titles = (cities: readonly { title: string }[]) => namesHtml(cities.map(({ title }) => title));
  // The advertising ratio is a fraction, so 0.256 reads 26%. No advertiser and a ratio of zero end
  // in the same neutral entry.
  return [
    unavailable.length > 0 && {
      icon: "cloud-off",
      tone: "bad",
      title: `${unavailable.length} без финансов`,
      text: titles(unavailable),
    },
    openCodes.length > 0
      ? {
          icon: "clock",
          tone: "warn",
          title: `${openCodes.length} не закрыто`,
          text: namesHtml(openCodes.map(cityTitle)),
        }
      : { icon: "circle-check", tone: "good", title: "Все города закрыты", text: "Данные дня зафиксированы" },
    withoutTransfer.length > 0
      ? { icon: "send", tone: "warn", title: `${withoutTransfer.length} без отправки`, text: titles(withoutTransfer) }
      : {
          icon: "circle-check",
          tone: "good",
          title: "Отправки заполнены",
          text: "Нет городов с оборотом без отправки",
        },
    advertiser && advertiser.ratio > 0
      ? { icon: "megaphone", title: `Макс. доля АД · ${Math.round(advertiser.ratio * 100)}%`, text: advertiser.title }
      : { icon: "megaphone", title: "Расход АД не указан", text: "В городской разбивке нет затрат на рекламу" },
  ];
}

/**
 * Leader, metric and magnitude come from the same network as the ranking beside it, so both panels
 * change together when another metric is chosen.
 */
export function findingsHtml(network: NetworkDay, cityTitle: (code: string) => string): Html {
  const { leader, metric, topThree, magnitude } = network;
  // A dropped finding stays false and draws nothing. The title doubles as the key, so titles must
  // differ within the list.
  const findings = findingsOf(network, cityTitle).map(
    (found) =>
      found &&
      html`<li data-key="${found.title}">${icon(found.icon, toneClass(found.tone))}<b>${found.title}</b><span class="note">${found.text}</span></li>`,
  );
  // Without a leader there is no value to rank by, so each figure turns into a dash and the name
  // gives way to advice to pick another metric. With one, a top three of 300 in a magnitude of 400
  // reads 75%.
  const body = html`<div class="dirb-day-leader">
      <span class="note">${leader ? html`<span>Лидер</span> · <span>${metric.label}</span>` : "Нет данных по показателю"}</span>
      <p><b>${leader ? leader.title : "Выберите другую метрику"}</b><b>${leader ? roubles(amountOf(leader, metric.key)) : "—"}</b></p>
      <p><span>Топ-3</span>${meterHtml({ value: topThree, of: magnitude, size: "thin" })}<b>${leader ? `${percent(topThree, magnitude)}%` : "—"}</b></p>
      <span class="note">${leader ? "доля трёх лидеров в выбранном показателе" : "нет значений для расчёта доли"}</span>
    </div>
    <ul class="dirb-day-findings">${findings}</ul>`;
  const marks = { "aria-label": "Главное за день" };
  return panelHtml({ title: "Главное за день", note: "Коротко для решения", body, isFlush: true, marks });
}
