// Who brings the candidates, in which city and week, and of how many anybody knows where they came from.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { dottedDate } from "../../../lib/domain/dates";
import { formatNumber } from "../../../lib/domain/money";
import { asNumber, asText } from "../../../lib/parse";
import { barChartHtml } from "../../../lib/screen/charts/bars";
import { legendHtml } from "../../../lib/screen/charts/frame";
import { meterHtml } from "../../../lib/screen/look/figures";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { type CityRow, type Counters, type HiringReport, type RecruiterRow, shareOf } from "./report";

/**
 * A zero base gives a dash instead of a percentage. Otherwise 7 of 12 becomes 583 thousandths
 * after rounding, and so 58.3%.
 */
const shareText = (value: unknown, base: unknown) => {
  const share = shareOf(value, base);
  return share === null ? "—" : `${formatNumber(share)}%`;
};

/**
 * One key names the column and picks the counter, so a heading cannot drift from its figures. Row
 * stays generic because recruiters and cities share these columns.
 */
function counted<Row extends Counters>(key: keyof Counters, label: string): LedgerColumn<Row> {
  return { key, label, cell: (row) => asNumber(row[key]) };
}

const conversion = <Row extends Counters>(): LedgerColumn<Row> => ({
  key: "conversion",
  label: "Конв.",
  isStrong: true,
  hint: "Нанятые от всех кандидатов",
  // The base is all candidates, not those who showed up as in the funnel's hire rate. With 24
  // candidates, 10 of whom came and 3 were hired, this says 12.5%, so the two figures are not
  // expected to match.
  cell: ({ hired, candidates }) => shareText(hired, candidates),
});

function recruitersHtml({ recruiters }: HiringReport): Html | false {
  const columns: LedgerColumn<RecruiterRow>[] = [
    { key: "recruiter", label: "Рекрутёр", cell: (row) => personHtml({ name: asText(row.name) || "Сотрудник" }) },
    counted("candidates", "Кандидаты"),
    counted("interviews", "Собесы"),
    counted("showed", "Пришли"),
    counted("hired", "Нанято"),
    counted("retained30d", "30 дней"),
    conversion(),
  ];
  // An empty list yields false, which leaves out the heading together with the table.
  return (
    recruiters.length > 0 &&
    html`<section class="stack">
      <h3 class="analysis-heading">Рекрутёры <span class="note">кто доводит кандидатов до выхода</span></h3>
      ${ledgerHtml({ label: "Рекрутёры", columns, rows: recruiters, row: (row) => ({ key: asText(row.employeeId) }) })}
    </section>`
  );
}

/** One city alone is told by the figures above. */
function citiesHtml({ byCity }: HiringReport): Html | false {
  // The labels differ from the recruiters' table, but the counters beneath are the same:
  // "Записаны" reads interviews and "Проведено" reads showed.
  const columns: LedgerColumn<CityRow>[] = [
    { key: "city", label: "Город", cell: ({ title }) => html`<b data-i18n-skip>${asText(title)}</b>` },
    counted("candidates", "Кандидаты"),
    counted("interviews", "Записаны"),
    counted("showed", "Проведено"),
    { ...counted<CityRow>("noShow", "Неявка"), tone: "warn" },
    counted("hired", "Нанято"),
    conversion(),
  ];
  return (
    byCity.length > 1 &&
    html`<section class="stack">
      <h3 class="analysis-heading">Найм по городам <span class="note">воронка каждого города за период</span></h3>
      ${ledgerHtml({ label: "Найм по городам", columns, rows: byCity, row: (row) => ({ key: asText(row.city) }) })}
    </section>`
  );
}

function weeksHtml({ weeks }: HiringReport): Html | false {
  // Quiet weeks are dropped, so neighbouring bars may stand for weeks that are not adjacent.
  // Series and points must both be built from this filtered list, since they are matched by
  // position.
  const busy = weeks.filter(({ leads, interviews }) => asNumber(leads) + asNumber(interviews) > 0);
  const series = [
    { label: "лиды", tone: "info", values: busy.map(({ leads }) => asNumber(leads)) },
    { label: "собеседования", tone: "good", values: busy.map(({ interviews }) => asNumber(interviews)) },
  ] as const;
  const points = busy.map(({ week }) => {
    // The first five characters of the dotted date serve as the axis label and are repeated in the
    // title.
    const label = dottedDate(asText(week)).slice(0, 5);
    return { label, title: `Неделя с ${label}` };
  });
  // A single busy week has nothing to be compared with, so the chart needs at least two.
  return (
    busy.length > 1 &&
    panelHtml({
      title: "Динамика по неделям",
      icon: "chart-column",
      note: "приток лидов и собеседований",
      body: html`${barChartHtml({ label: "Динамика по неделям", points, series, formatAxis: formatNumber })}${legendHtml(series)}`,
    })
  );
}

function coverageHtml({ coverage }: HiringReport): Html | false {
  // Mapping gives an array whose length the types do not record, hence the check of total against
  // undefined and the fallback for attributed further down.
  const [total, attributed, unknown] = [coverage.total, coverage.attributed, coverage.unknown].map(asNumber);
  // Without candidates there is no share to state, and the panel is left out. With 45 attributed
  // of 60, it says 75% and fills the meter in the same proportion.
  return (
    total !== undefined &&
    total > 0 &&
    panelHtml({
      title: "Покрытие атрибуции",
      icon: "scan-search",
      note: "сколько кандидатов имеют подтверждённый источник",
      body: html`<p><strong class="figure">${shareText(attributed, total)}</strong> <span class="note">${attributed} с источником из ${total}</span></p>
        ${meterHtml({ value: attributed ?? 0, of: total })}
        <p class="note">${unknown} без источника — их конверсию нельзя честно отнести к каналу</p>`,
    })
  );
}

export function peopleHtml(report: HiringReport): Html {
  // Either panel may be false. They are filtered first so that the grid holds only real panels,
  // and is not drawn when both are absent.
  const panels = [weeksHtml(report), coverageHtml(report)].filter((panel) => panel !== false);
  return html`${recruitersHtml(report)}${citiesHtml(report)}${panels.length > 0 && panelGridHtml(panels)}`;
}
