// Who changed it, however the log tells it.
import type { AuditEvent } from "../../contracts/history";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { type Cities, cityCodeOf } from "../../lib/domain/audit/display";
import { cleanText, firstOf } from "../../lib/domain/audit/values";
import { auditActorName } from "../../lib/domain/people";
import { asRecord, isRecord } from "../../lib/parse";
import { personHtml } from "../../lib/screen/look/person";

interface Author {
  name: string;
  photo: string;
  employeeId: string;
  isPerson: boolean;
}

/**
 * Also the mark by which `authorOf` knows that no name was found, so the comparison there has to
 * use this same text.
 */
const UNKNOWN = "Автор не определён";

/** Only pictures of this server and of secure ones. */
function safePhoto(address: unknown): string {
  // A relative address is resolved against the page. «/photos/1.jpg» passes by its origin even on
  // a plain http page, while a `data:` or `javascript:` address matches neither test and becomes
  // an empty string.
  const text = cleanText(address);
  if (!text || !URL.canParse(text, location.href)) return "";
  const { origin, protocol, href } = new URL(text, location.href);
  return origin === location.origin || protocol === "https:" ? href : "";
}

export function authorOf(event: AuditEvent): Author {
  const flat = asRecord(event);
  // The actor may come as a record or as a bare value, under several spellings. A record gives its
  // name by its fields, a bare value is itself the name, and the flat fields of the event serve
  // when neither tells one.
  const sent = flat.actorPerson ?? flat.actor_person ?? flat.actor;
  const person = asRecord(sent);
  const told =
    firstOf(person, ["name", "displayName", "display_name", "username"]) ??
    (isRecord(sent) ? undefined : sent) ??
    firstOf(flat, ["actorName", "actor_name"]);
  const name = cleanText(told).replace(/^@/, "") || UNKNOWN;
  const employeeId = cleanText(
    firstOf(person, ["employeeId", "employee_id"]) ?? firstOf(flat, ["actorEmployeeId", "actor_employee_id"]),
  );
  const photo =
    firstOf(person, ["avatarUrl", "avatar_url", "photoUrl", "photo_url"]) ??
    firstOf(flat, ["actorAvatarUrl", "actor_avatar_url"]);
  // `isPerson` is judged by the name as the log told it, not by what `auditActorName` makes of it
  // for display.
  return {
    name: auditActorName(name),
    photo: safePhoto(photo),
    employeeId,
    isPerson: name !== UNKNOWN && name.toLowerCase() !== "система",
  };
}

/** Somebody with an employee card opens it. */
export function authorHtml(event: AuditEvent, cities: Cities): Html {
  // Three outcomes: a bot mark for the system and the unknown, plain text for a person without an
  // employee id, and a button otherwise. The button carries the id and the city that the screen's
  // `history-author` action reads.
  const { name, photo, employeeId, isPerson } = authorOf(event);
  if (!isPerson) return html`<span class="history-author">${icon("bot")}<b>${name}</b></span>`;
  const person = personHtml({ name, photo, size: "sm" });
  if (!employeeId) return person;
  return html`<button class="history-author" type="button" title="Открыть карточку сотрудника" data-history-author="${employeeId}" data-city="${cityCodeOf(event, cities)}">${person}</button>`;
}
