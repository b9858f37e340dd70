/*
 * Sorts a candidate's source into one of five buckets by its code and label, and draws the source
 * as a coloured badge with a tooltip, or as a block of details. The bucket decides the badge's
 * colour and is also written into its markup. The same sorting is exported for other code, so a
 * filter built on it agrees with the colours.
 */
import type { HiringAttribution, HiringCard } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { folded } from "../../../lib/domain/find-text";
import "./sources.css";

type SourceBucket = "avito" | "aggressive" | "hh" | "other" | "unknown";

/**
 * There has to be a tone for each bucket, as the badge looks its class up here with no fallback.
 */
const TONES = { avito: "red", aggressive: "green", hh: "blue", other: "plain", unknown: "muted" };

/**
 * Code and label are tested together and the first match wins, so a source whose text mentions
 * both avito and hh is "avito". Without a code the answer is "unknown", even if there is a label.
 */
export function sourceBucket({
  sourceCode,
  sourceLabel,
}: Pick<HiringAttribution, "sourceCode" | "sourceLabel">): SourceBucket {
  if (!sourceCode) return "unknown";
  const probe = folded(`${sourceCode} ${sourceLabel}`);
  if (/avito|авито/.test(probe)) return "avito";
  if (/aggressive|agro|агрессив|агро/.test(probe)) return "aggressive";
  // The Latin pair must stand apart from other Latin letters: "hh", "hh.ru" and "hhru" match,
  // while "ohhh" and "hhx" do not. The Cyrillic pair matches anywhere in the text.
  return /(^|[^a-z])hh([._ -]?ru)?(?![a-z])|хх/.test(probe) ? "hh" : "other";
}

export function sourceBadgeHtml({ attribution }: HiringCard, { compact = false } = {}): Html {
  const { sourceLabel, recruiterName, sourceCampaign, sourceDetail } = attribution;
  const bucket = sourceBucket(attribution);
  const label = sourceLabel || "Источник не указан";
  // Empty parts are filtered out before joining, so a card with just a campaign reads "Avito ·
  // Кампания: Весна" with no stray separators.
  const tooltip = [
    label,
    recruiterName && `Рекрутёр: ${recruiterName}`,
    sourceCampaign && `Кампания: ${sourceCampaign}`,
    sourceDetail && `Деталь: ${sourceDetail}`,
  ];
  return html`<span class="hire-source-badge is-${TONES[bucket]}${compact ? " is-compact" : ""}"
    data-hire-source-bucket="${bucket}" title="${tooltip.filter(Boolean).join(" · ")}">${label}</span>`;
}

/** Nothing when there is no recruiter, campaign or detail. */
export function attributionDetailHtml({ attribution }: HiringCard): Html {
  const { recruiterName, sourceCampaign, sourceDetail } = attribution;
  if (!recruiterName && !sourceCampaign && !sourceDetail) return html``;
  return html`<div class="hire-attribution-detail">
    ${recruiterName && html`<span>${icon("user-round-search")}<span>Рекрутёр:</span><b>${recruiterName}</b></span>`}
    ${sourceCampaign && html`<span>${icon("megaphone")}${sourceCampaign}</span>`}
    ${sourceDetail && html`<span>${icon("file-text")}${sourceDetail}</span>`}
  </div>`;
}
