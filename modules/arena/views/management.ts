// Under the league's tables: the season's champions, a person's saved conditions, the archive.
import type { DuelSideKind } from "../../../contracts/arena";
import type { DuelArchiveEntry, DuelChampionsReply, DuelTemplate } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { photoUrlOf } from "../../../lib/domain/people";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, panelHtml } from "../../../lib/screen/look/panels";
import { podiumHtml } from "../../../lib/screen/look/podium";
import { balanceHtml } from "../../../lib/screen/look/tower";
import { pluralize } from "../../../lib/text";
import type { ArenaModel, Management } from "../model";
import { lineOf } from "./card-parts";
import { dateLabel, entryRowHtml, KINDS, namesOf, rematchButtonHtml, transferHtml } from "./finals";
import { duelMoney } from "./money";
import { duelStatusLabel } from "./records";
import { shownSeason } from "./season";
import { duelSectionErrorHtml } from "./states";

/**
 * One reply holds the champions of both kinds, so it is filtered for each panel. Places are the
 * server's ranks and are not counted anew. Only photographers have a photo looked up by their key,
 * and a city equal to the shown name is not repeated as a note.
 */
function championsHtml(title: string, kind: DuelSideKind, { items, currencyCode }: DuelChampionsReply): Html {
  const standings = items
    .filter((row) => row.kind === kind)
    .map(({ subjectKey, rank, displayName, city, wins, losses, netMinor }) => ({
      key: subjectKey,
      place: rank,
      name: displayName || subjectKey,
      photo: kind === "photo" ? photoUrlOf(subjectKey) : "",
      note: city !== displayName && city,
      figure: balanceHtml(netMinor / 100, currencyCode),
      figureNotes: [
        lineOf(
          `${wins} ${pluralize(wins, "победа", "победы", "побед")}`,
          `${losses} ${pluralize(losses, "поражение", "поражения", "поражений")}`,
        ),
      ],
    }));
  const none = emptyHtml({ icon: "crown", title: "Чемпионы появятся после первого финала сезона." });
  return panelHtml({ title, icon: "crown", body: standings.length > 0 ? podiumHtml(title, standings) : none });
}

/**
 * A title the person wrote goes through `typed`, while the fallback word is the screen's own text.
 * Both buttons carry only the template's id, so their handlers have to find the conditions by it.
 */
function templateRowHtml({ id, kind, title, updatedAt }: DuelTemplate): Html {
  return entryRowHtml({
    key: id,
    kind,
    title: title ? typed(title) : "Шаблон",
    notes: [lineOf(KINDS[kind].word, updatedAt)],
    end: [
      buttonHtml({ label: "Применить", isSmall: true, marks: { "data-duel-template-apply": id } }),
      iconButtonHtml({
        label: "Убрать шаблон",
        icon: "trash-2",
        kind: "quiet",
        isSmall: true,
        marks: { "data-duel-template-archive": id },
      }),
    ],
  });
}

/**
 * Has no text for an empty list: the caller draws it only when at least one template is saved.
 */
function vaultHtml(templates: readonly DuelTemplate[]): Html {
  return panelHtml({
    title: html`Избранные условия <span class="note">ЛИЧНОЕ</span>`,
    icon: "bookmark",
    note: "Приватны для твоего аккаунта",
    body: html`<ul class="duel-entries">${templates.map(templateRowHtml)}</ul>`,
    isFlush: true,
    marks: { "data-key": "templates" },
  });
}

/**
 * Shows the same entries as the history but offers no cancellation of a final, only a rematch, and
 * that only to those who manage. When no side has a name, the title falls back on the kind of
 * duel.
 */
function archiveRowHtml(entry: DuelArchiveEntry, canManage: boolean): Html {
  // Again in hundredths: 50000 is written as 500 in the entry's own currency, and 0 becomes the
  // words for no transfer.
  const { id, kind, transferMinor } = entry;
  const names = namesOf(entry).join(" vs ");
  return entryRowHtml({
    key: id,
    kind,
    title: names ? typed(names) : kind === "city" ? "Городская заруба" : "Заруба фотографов",
    notes: [lineOf(dateLabel(entry), duelStatusLabel(entry.status), entry.rematchOfDuelId && "реванш")],
    end: [
      chipHtml(KINDS[kind].word),
      transferHtml(transferMinor !== 0 && duelMoney(transferMinor / 100, entry.currencyCode)),
      canManage && rematchButtonHtml(entry, "Повторить"),
    ],
  });
}

/**
 * An archive that was read and is empty gets its own text here, which must stay distinct from one
 * that could not be read. The filled list takes the keyboard's focus and has a label, so it can be
 * reached without a mouse.
 */
function archiveHtml(entries: readonly DuelArchiveEntry[], canManage: boolean): Html {
  const rows = entries.map((entry) => archiveRowHtml(entry, canManage));
  return panelHtml({
    title: html`Архив и реванши <span class="note">ЗАМОРОЖЕННЫЕ ФИНАЛЫ</span>`,
    icon: "archive",
    note: "Поздние чеки не переписывают результат",
    body:
      rows.length > 0
        ? html`<ul class="duel-entries duel-archive" tabindex="0" aria-label="Архив и реванши">${rows}</ul>`
        : emptyHtml({ icon: "archive", title: "В этом сезоне финалов пока нет" }),
    isFlush: true,
    marks: { "data-key": "archive" },
  });
}

/** A part that could not be read says so: it must not look like a season without finals. */
function unreadHtml({ isLoading, error }: ArenaModel["management"]): Html {
  // While a request runs, the loading text wins over an error left from before. The retry mark is
  // the one the league's own error uses.
  return isLoading
    ? html`<div class="panel" role="status">${emptyHtml({ icon: "loader-circle", title: "Собираю сезон, чемпионов и архив…" })}</div>`
    : duelSectionErrorHtml("Сезонная история недоступна", error, "data-duel-management-retry");
}

/**
 * `management` is the data already read, whereas `model.management` wraps it with the loading
 * state and the error; the last part needs the wrapper.
 */
export function duelManagementHtml(management: Management, model: ArenaModel): Html {
  const { templates, canManage } = model;
  const { champions, archive } = management;
  // Templates that have not come, or failed to, count as none, and their panel is simply left out.
  const saved = templates.data?.items ?? [];
  // Champions and archive are judged apart: whichever came is shown. If even one is missing, the
  // loading or error panel closes the section, so with champions but no archive both the podiums
  // and the notice are seen.
  return html`<section class="stack duel-management" aria-label="Сезоны заруб">
    ${!shownSeason(management) && html`<p class="note"><b>Все финалы</b> · Создай сезон, чтобы фиксировать чемпионов и реванши.</p>`}
    ${
      champions &&
      html`<div class="duel-columns">${championsHtml("Чемпионы-фотографы", "photo", champions)}${championsHtml("Чемпионы-городов", "city", champions)}</div>`
    }
    ${saved.length > 0 && vaultHtml(saved)}
    ${archive && archiveHtml(archive.items, canManage)}
    ${!(champions && archive) && unreadHtml(model.management)}
  </section>`;
}
