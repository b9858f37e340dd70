// The posts as cards, with what this person may do to each.

import type { Html } from "../../contracts/html";
import type { PostRecord, PostStatus } from "../../contracts/posts";
import type { SignedInProfile } from "../../contracts/profile";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { rowName } from "../../lib/dom/row-name";
import { canApproveBonus } from "../../lib/domain/approval-rights";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { POST_STATUS_META } from "../../lib/domain/post-statuses";
import { asText } from "../../lib/parse";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../lib/screen/look/controls";
import { emptyHtml, panelGridHtml } from "../../lib/screen/look/panels";
import type { UnsavedPost } from "./writes";
import "./posts.css";

/**
 * One view serves the whole board: `boardHtml` hands it unchanged to each card, so rights and city
 * titles come from one moment.
 */
interface BoardView {
  profile: SignedInProfile | null;
  cityTitle(code: string): string;
}

/**
 * Swaps the first space for a "T", so "2024-05-03 09:15:00" is parsed as "2024-05-03T09:15:00" and
 * shown as "3 мая". Empty or unreadable text gives an empty string instead of "Invalid Date".
 */
function shortDate(text: string): string {
  const date = new Date(text.replace(" ", "T"));
  if (!text || Number.isNaN(date.getTime())) return "";
  return date.toLocaleDateString("ru-RU", { day: "numeric", month: "short" });
}

/**
 * A known name is shown whatever the status, but a date only for an approved or rejected post.
 * Approved on 3 May by a named person gives "согласовал: name · 3 мая"; without the name it is
 * "согласован 3 мая". With neither name nor date the answer is empty, and `cardHtml` drops it from
 * the line.
 */
function decisionText({ status, decidedByName, decidedAt }: PostRecord): string {
  const date = status === "approved" || status === "rejected" ? shortDate(decidedAt) : "";
  if (decidedByName) {
    return [`${status === "approved" ? "согласовал" : "решил"}: ${decidedByName}`, date].filter(Boolean).join(" · ");
  }
  return date && `${status === "approved" ? "согласован" : "отклонён"} ${date}`;
}

/**
 * A pending post shows how long it has waited, even beside a decision. Otherwise the creation date
 * appears only while there is no decision text, so the line does not carry two competing dates.
 */
function timeText({ status, createdAt }: PostRecord, decision: string): string {
  if (status === "pending") return `ждёт с ${shortDate(createdAt)}`;
  return decision ? "" : `создан ${shortDate(createdAt)}`;
}

export function postStatusChip(status: PostStatus): Html {
  // A status that the table does not know is drawn as a draft, so one unexpected value does not
  // break the board.
  const { label, tone, icon: name } = POST_STATUS_META[status] ?? POST_STATUS_META.draft;
  return chipHtml(label, tone, name);
}

/**
 * `createdBy` is text, so the profile's id is turned into text before the strict comparison.
 * Without a profile the right side is the word "undefined", which no real id equals.
 */
const isBy = ({ createdBy }: PostRecord, profile: SignedInProfile | null) => createdBy === String(profile?.id);

/** All others read it, and take its text and photos from there. */
export function mayEdit(post: PostRecord, profile: SignedInProfile | null): boolean {
  // Approved and rejected posts are closed even to their author and to approvers. A rejected one
  // goes on only as a copy, which the editor saves as a new post.
  const isOpen = post.status === "draft" || post.status === "pending";
  return isOpen && !isReadOnlyProfile(profile ?? {}) && (isBy(post, profile) || canApproveBonus(profile));
}

/** Also for whoever corrects it. */
export function reasonHtml({ status, decisionNote }: PostRecord): Html | false {
  // A rejected post without a note gives false, not an empty quotation.
  return (
    status === "rejected" &&
    decisionNote !== "" &&
    html`<blockquote class="post-reason">${typed(decisionNote)}</blockquote>`
  );
}

/**
 * Each button is decided on its own from authorship, approval right and status. On a pending post
 * another person's approver gets approve, reject, open and delete; the author gets open, a waiting
 * note and delete, because nobody decides on their own post here.
 */
function actionsHtml(post: PostRecord, profile: SignedInProfile | null): Html {
  const { id, status } = post;
  const open = (mark: string) => buttonHtml({ label: "Открыть", isSmall: true, marks: { [mark]: id } });
  // This return comes before the other rights are looked at, so a read-only profile gets no button
  // but the one that opens, with its own mark.
  if (isReadOnlyProfile(profile ?? {})) return html`<footer class="toolbar">${open("data-post-view")}</footer>`;
  const [isMine, canApprove] = [isBy(post, profile), canApproveBonus(profile)];
  // The decision and the post's id both travel in the marks, so whoever handles the click needs
  // nothing else from the card.
  const decide = (label: string, decision: string, kind?: "main") =>
    buttonHtml({ label, kind, isSmall: true, marks: { "data-post-decide": decision, "data-id": id } });
  const submit = { label: "На согласование", marks: { "data-post-submit": id, "data-requires-write": true } };
  return html`<footer class="toolbar">
    ${canApprove && !isMine && status === "pending" && [decide("Согласовать", "approved", "main"), decide("Отклонить", "rejected")]}
    ${isMine && status === "draft" && buttonHtml({ ...submit, isSmall: true })}
    ${open("data-post-edit")}
    ${isMine && status === "pending" && html`<span class="note">ждёт одобрения регионала</span>`}
    ${
      (isMine || canApprove) &&
      iconButtonHtml({
        label: "Удалить",
        icon: "trash-2",
        kind: "quiet",
        isSmall: true,
        marks: { "data-post-del": id },
      })
    }
  </footer>`;
}

function cardHtml(post: PostRecord, { profile, cityTitle }: BoardView): Html {
  const { id, title, body, city, status, photoCount, createdByName } = post;
  // Worked out once and used twice: it is shown itself, and `timeText` needs it to know whether to
  // leave out the creation date.
  const decision = decisionText(post);
  return html`<article class="card post-card" data-post-id="${id}" data-key="${id}"${rowName(title || "Без заголовка")}>
    <div class="toolbar">${postStatusChip(status)}<span class="note">${city ? cityTitle(city) : "Общий"}</span>${
      photoCount > 0 && html`<span class="note post-count">${icon("image")}${photoCount}</span>`
    }</div>
    <h3 class="title">${title ? typed(title) : "Без заголовка"}</h3>
    ${body && html`<p class="post-text">${typed(body)}</p>`}
    <p class="note">${dotted([`автор: ${createdByName || "—"}`, timeText(post, decision), decision].filter(Boolean))}</p>
    ${reasonHtml(post)}
    ${actionsHtml(post, profile)}
  </article>`;
}

/**
 * Drawn from the body of the write, not from a stored post, so there is no status, author or photo
 * count to show. Its buttons carry the write's key instead of a post id, since a new post has no
 * id yet.
 */
function unsavedHtml({ key, body, message }: UnsavedPost, { cityTitle }: BoardView): Html {
  const [title, text, city] = [body.title, body.body, body.city].map(asText);
  const forget = { label: "Удалить", icon: "trash-2", marks: { "data-post-forget": key } };
  return html`<article class="card post-card" data-key="${key}"${rowName(title || "Без заголовка")}>
    <div class="toolbar">${chipHtml("Не сохранён", "bad", "triangle-alert")}<span class="note">${city ? cityTitle(city) : "Общий"}</span></div>
    <h3 class="title">${title ? typed(title) : "Без заголовка"}</h3>
    ${text && html`<p class="post-text">${typed(text)}</p>`}
    <blockquote class="post-reason">${message}</blockquote>
    <footer class="toolbar">${buttonHtml({ label: "Открыть", kind: "main", isSmall: true, marks: { "data-post-reopen": key } })}${iconButtonHtml({ ...forget, kind: "quiet", isSmall: true })}</footer>
  </article>`;
}

/** What the server did not take comes first, whatever is filtered. */
export function boardHtml(posts: readonly PostRecord[], unsaved: readonly UnsavedPost[], view: BoardView): Html {
  // The order matters beyond looks: the editor tells the person that the unsaved post stands
  // first. A stored post is not left out because an edit of it was refused, so one post can have
  // two cards.
  return panelGridHtml([
    ...unsaved.map((post) => unsavedHtml(post, view)),
    ...posts.map((post) => cardHtml(post, view)),
  ]);
}

export function emptyBoardHtml(status: PostStatus | "", mayWrite: boolean): Html {
  // An empty status means that no filter is set. Under a filter other posts may exist, so the way
  // out is to show all, not to write a new one.
  if (status) {
    return emptyHtml({
      icon: "newspaper",
      title: `Нет постов в статусе «${POST_STATUS_META[status].list}»`,
      action: buttonHtml({ label: "Показать все", marks: { "data-posts-showall": "" } }),
    });
  }
  return emptyHtml({
    icon: "newspaper",
    title: "Постов пока нет",
    text: mayWrite && "Создай первый пост — он пройдёт согласование внутри CRM",
    action: mayWrite && buttonHtml({ label: "Новый пост", icon: "plus", marks: { "data-post-new": "" } }),
  });
}
